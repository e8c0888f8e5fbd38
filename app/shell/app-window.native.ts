import type * as Browser from './app-window.ts'
import { isAndroid, plugins } from './native/capacitor'

export type { Orientation } from './app-window.ts'

export const setScreenOrientation: typeof Browser.setScreenOrientation = (to) =>
  to === 'any' ? plugins.ScreenOrientation.unlock() : plugins.ScreenOrientation.lock({ orientation: to })

/**
 * Chooses light or dark icons for the status bar, depending on the colour behind them. The bar itself is transparent
 * and lies over the page.
 */
export const setStatusBarColor: typeof Browser.setStatusBarColor = (color) => {
  const [red, green, blue] = color.match(/\w\w/g)!.map((part) => Number.parseInt(part, 16))
  void plugins.StatusBar.setStyle({ style: red! + green! + blue! < 384 ? 'DARK' : 'LIGHT' })
}

/**
 * Minimises the app. Before that it goes forward in the browser history, so that the user finds the same page when they
 * return.
 */
export const minimizeApp: typeof Browser.minimizeApp = () => {
  history.forward()
  void plugins.App.minimizeApp()
}

/** Closes the app on Android. An iPhone does not allow that. */
export const quitApp: typeof Browser.quitApp = () => void (isAndroid && plugins.App.exitApp())
