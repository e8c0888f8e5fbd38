import { ask } from './overlays'
import { simulatedPhone, type Permission } from './simulated-phone'
import { systemInfo } from './system'

/** What the user has decided; some phones tell it in other ways. */
export type Authorization = 'authorized' | 'denied' | 'not determined' | boolean

const word = (permission: Permission): Authorization =>
  simulatedPhone.permissions[permission] ? 'authorized' : 'denied'

export interface AuthorizationSettings {
  bluetoothAuthorized?: Authorization
  locationAuthorized?: Authorization
  albumAuthorized?: Authorization
  cameraAuthorized?: Authorization
  notificationAuthorized?: Authorization
}

/** The phone's own list of what the app may do. */
export const authorizationSettings = (): AuthorizationSettings => ({
  bluetoothAuthorized: word('bluetooth'),
  locationAuthorized: word('location'),
  albumAuthorized: word('album'),
  cameraAuthorized: word('camera'),
  notificationAuthorized: word('notifications'),
})

/** Where the user gives or takes permissions. A browser has no such page, so it says where to look. */
export const openAppSettings = (): Promise<boolean> =>
  ask({ title: '权限设置', content: '请在手机的系统设置中找到本应用，打开需要的权限。', showCancel: false })

const ANDROID_NAMES: Record<string, Permission> = {
  BLUETOOTH_CONNECT: 'bluetooth',
  BLUETOOTH_SCAN: 'bluetooth',
  ACCESS_FINE_LOCATION: 'location',
  ACCESS_COARSE_LOCATION: 'location',
  READ_MEDIA_IMAGES: 'album',
  WRITE_EXTERNAL_STORAGE: 'album',
}

/** Whether Android has granted a permission, by its name such as "android.permission.BLUETOOTH_SCAN"; it may not tell. */
export function checkAndroidPermission(name: string): boolean | undefined {
  const permission = ANDROID_NAMES[name.replace('android.permission.', '')]
  return systemInfo().osName === 'android' && !!permission && simulatedPhone.permissions[permission]
}

/** Android's SDK level, from version 9 on; 0 when it cannot be read. */
export function androidSdkLevel(): number {
  const version = Number.parseInt(systemInfo().osVersion)
  return version ? version + (version > 12 ? 20 : 19) : 0
}
