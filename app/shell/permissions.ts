import { askUser } from './overlays'
import { simulatedPhone, type Permission } from './simulated-phone'
import { systemInfo } from './system'

/** Whether the user has allowed something. Some phones report it as true or false. */
export type Authorization = 'authorized' | 'denied' | 'not determined' | boolean

const getAuthorization = (permission: Permission): Authorization =>
  simulatedPhone.permissions[permission] ? 'authorized' : 'denied'

export interface AuthorizationSettings {
  bluetoothAuthorized?: Authorization
  locationAuthorized?: Authorization
  albumAuthorized?: Authorization
  cameraAuthorized?: Authorization
  notificationAuthorized?: Authorization
}

/** Returns the permissions that the user has given to the app. */
export const getAuthorizationSettings = (): AuthorizationSettings => ({
  bluetoothAuthorized: getAuthorization('bluetooth'),
  locationAuthorized: getAuthorization('location'),
  albumAuthorized: getAuthorization('album'),
  cameraAuthorized: getAuthorization('camera'),
  notificationAuthorized: getAuthorization('notifications'),
})

/**
 * Opens the phone's settings for this app, where the user can change permissions. A browser cannot open them, so it
 * shows a dialog that says where they are.
 */
export const openAppSettings = (): Promise<boolean> =>
  askUser({ title: '权限设置', content: '请在手机的系统设置中找到本应用，打开需要的权限。', showCancel: false })

const ANDROID_NAMES: Record<string, Permission> = {
  BLUETOOTH_CONNECT: 'bluetooth',
  BLUETOOTH_SCAN: 'bluetooth',
  ACCESS_FINE_LOCATION: 'location',
  ACCESS_COARSE_LOCATION: 'location',
  READ_MEDIA_IMAGES: 'album',
  WRITE_EXTERNAL_STORAGE: 'album',
}

/**
 * Whether Android has granted a permission such as "android.permission.BLUETOOTH_SCAN". Undefined if that is unknown.
 */
export function checkAndroidPermission(name: string): boolean | undefined {
  const permission = ANDROID_NAMES[name.replace('android.permission.', '')]
  return systemInfo().osName === 'android' && !!permission && simulatedPhone.permissions[permission]
}

/** Returns Android's API level, for version 9 and later, or 0 if the version is unknown. */
export function getAndroidSdkLevel(): number {
  const version = Number.parseInt(systemInfo().osVersion)
  return version ? version + (version > 12 ? 20 : 19) : 0
}
