import { receiveSignal } from './simulated-phone'
import { log } from './log'

type Listener = () => void

const showListeners = new Set<Listener>()
const hideListeners = new Set<Listener>()
let inForeground = false

function tell(listeners: Set<Listener>): void {
  for (const listener of [...listeners]) {
    try {
      listener()
    } catch (error) {
      log('error', 'shell/app-life', error)
    }
  }
}

function setForeground(now: boolean): void {
  if (now === inForeground) return
  inForeground = now
  tell(now ? showListeners : hideListeners)
}

/** Runs at the start and at every return to the foreground. */
export function onAppShow(listener: Listener): () => void {
  showListeners.add(listener)
  return () => void showListeners.delete(listener)
}

/** Runs whenever the app goes to the background. */
export function onAppHide(listener: Listener): () => void {
  hideListeners.add(listener)
  return () => void hideListeners.delete(listener)
}

export const isAppInForeground = (): boolean => inForeground

/** From here on the app hears of its comings and goings; the first show follows at once. */
export function startAppLife(): void {
  document.addEventListener('visibilitychange', () => setForeground(document.visibilityState === 'visible'))
  receiveSignal('hide', () => setForeground(false))
  receiveSignal('show', () => setForeground(true))
  setForeground(true)
}
