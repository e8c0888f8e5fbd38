import type * as Browser from './frame.ts'
import { isAndroid, plugins } from './native/capacitor'

export type { Orientation } from './frame.ts'

export const turnScreen: typeof Browser.turnScreen = (to) =>
  to === 'any' ? plugins.ScreenOrientation.unlock() : plugins.ScreenOrientation.lock({ orientation: to })

/** The page lies under the status bar: only the colour of its signs is to choose. */
export const paintSystemBar: typeof Browser.paintSystemBar = (colour) => {
  const [red, green, blue] = colour.match(/\w\w/g)!.map((part) => Number.parseInt(part, 16))
  void plugins.StatusBar.setStyle({ style: red! + green! + blue! < 384 ? 'DARK' : 'LIGHT' })
}

/** The app rests until the user comes back to it, and then stands where it was: one step from the doorstep. */
export const leaveApp: typeof Browser.leaveApp = () => {
  history.forward()
  void plugins.App.minimizeApp()
}

/** An iPhone lets no app end itself. */
export const quitApp: typeof Browser.quitApp = () => void (isAndroid && plugins.App.exitApp())
