import type * as Browser from './offline.ts'

/**
 * The packaged app contains all its files and is only updated by installing a new package. So these functions do
 * nothing.
 */
export const enableOfflineUse: typeof Browser.enableOfflineUse = async () => {}
export const reloadIfOutdated: typeof Browser.reloadIfOutdated = async () => false
export const canReloadApp: typeof Browser.canReloadApp = async () => false
export const reloadApp: typeof Browser.reloadApp = () => {}
