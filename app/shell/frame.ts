/** What lies around the app's pages: here a browser; in a package `frame.native.ts` takes the place of this file. */

export type Orientation = 'any' | 'portrait-primary' | 'landscape-primary' | 'landscape'

/** Fails where the screen cannot be locked, as in most browsers outside full screen. */
export const turnScreen = async (to: Orientation): Promise<void> =>
  (screen.orientation as unknown as { lock(to: Orientation): Promise<void> }).lock(to)

/** Colours the phone's own bar above the app. */
export const paintSystemBar = (colour: string): void =>
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', colour)

/** "Back" out of the app, from the doorstep of its history. */
export const leaveApp = (): void => history.back()

export function quitApp(): void {
  window.close()
  // A browser closes only what a script opened; an empty page is the nearest thing to a closed app.
  location.replace('about:blank')
}
