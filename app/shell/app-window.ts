/**
 * Controls what is around the app's pages, such as the status bar. This file is for browsers. In the packaged app,
 * `app-window.native.ts` replaces it.
 */

export type Orientation = 'any' | 'portrait-primary' | 'landscape-primary' | 'landscape'

/** Locks the screen to an orientation. Rejects if that is not possible, as in most browsers outside full screen. */
export const setScreenOrientation = async (orientation: Orientation): Promise<void> =>
  (screen.orientation as unknown as { lock(to: Orientation): Promise<void> }).lock(orientation)

/** Sets the colour of the phone's status bar. */
export const setStatusBarColor = (color: string): void =>
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', color)

/**
 * Minimises the app. A browser cannot do that, so it goes back to the page that it showed before the app.
 */
export const minimizeApp = (): void => history.back()

/** Closes the app. */
export function quitApp(): void {
  window.close()
  // Browsers only close windows that a script has opened. Otherwise the user sees an empty page.
  location.replace('about:blank')
}
