import { createListeners } from './listeners'
import { setSignalHandler } from './simulated-phone'

const showListeners = createListeners('shell/app-life')
const hideListeners = createListeners('shell/app-life')
let inForeground = false

function setAppInForeground(isForeground: boolean): void {
  if (isForeground === inForeground) return
  inForeground = isForeground
  if (isForeground) showListeners.notify()
  else hideListeners.notify()
}

/**
 * Adds a listener that runs when the app starts and each time it returns to the foreground. Call the returned function
 * to remove it.
 */
export const onAppShow = showListeners.add
/** Adds a listener that runs when the app goes to the background. Call the returned function to remove it. */
export const onAppHide = hideListeners.add

export const isAppInForeground = (): boolean => inForeground

/** Starts to call the listeners of `onAppShow` and `onAppHide`. Those of `onAppShow` are called at once. */
export function watchAppVisibility(): void {
  document.addEventListener('visibilitychange', () => setAppInForeground(document.visibilityState === 'visible'))
  setSignalHandler('hide', () => setAppInForeground(false))
  setSignalHandler('show', () => setAppInForeground(true))
  setAppInForeground(true)
}
