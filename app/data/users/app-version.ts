import { APP_VERSION } from '../../services/endpoints/users'
import { request } from '../../services/request'
import { PLATFORM } from '../general/codes'

/** A published version of the app. */
export interface AppVersion {
  versionCode: number
  versionName: string
  updateDesc: string
  packageName: string
  downloadUrl: string
}

/**
 * Returns the number with which the backend names a platform, such as "ios". Returns undefined for a platform without
 * an app store.
 */
export const findPlatformCode = (platform: string): number | undefined =>
  ({ android: PLATFORM.ANDROID, harmonyos: PLATFORM.ANDROID, ios: PLATFORM.IOS })[platform]

/** Requests the published versions of the app, newest first. The user doesn't have to be signed in. */
export const listVersions = (query: { packageName: string; type: number; currentVersionCode: number }) =>
  request<AppVersion[]>({ url: APP_VERSION.LATEST, data: query, skipAuth: true })

/** Returns the link to the app in the phone's app store, or undefined for other platforms. */
export const findStoreLink = (platform: string, appId: string): string | undefined =>
  ({
    ios: `itms-apps://apps.apple.com/app/id${encodeURIComponent(appId)}`,
    android: `market://details?id=${encodeURIComponent(appId)}`,
    harmonyos: `https://appgallery.huawei.com/app/detail?id=${encodeURIComponent(appId)}`,
  })[platform]
