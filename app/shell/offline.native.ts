import type * as Browser from './offline.ts'

/** A package has all of the app: there is nothing to keep, and a newer one comes from where the package came from. */
export const keepAppOffline: typeof Browser.keepAppOffline = async () => {}
export const startNewerVersion: typeof Browser.startNewerVersion = async () => false
export const canStartAnew: typeof Browser.canStartAnew = async () => false
export const startAnew: typeof Browser.startAnew = () => {}
