import { createListeners } from './listeners'
import { receiveSignal } from './simulated-phone'

const shows = createListeners('shell/app-life')
const hides = createListeners('shell/app-life')
let inForeground = false

function setForeground(now: boolean): void {
  if (now === inForeground) return
  inForeground = now
  if (now) shows.notify()
  else hides.notify()
}

/** Runs at the start and at every return to the foreground, until the returned function is called. */
export const onAppShow = shows.add
/** Runs whenever the app goes to the background, until the returned function is called. */
export const onAppHide = hides.add

export const isAppInForeground = (): boolean => inForeground

/** From here on the app hears of its comings and goings; the first show follows at once. */
export function startAppLife(): void {
  document.addEventListener('visibilitychange', () => setForeground(document.visibilityState === 'visible'))
  receiveSignal('hide', () => setForeground(false))
  receiveSignal('show', () => setForeground(true))
  setForeground(true)
}
