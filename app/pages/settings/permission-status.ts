import {
  getAndroidSdkLevel,
  getAuthorizationSettings,
  checkAndroidPermission,
  type Authorization,
} from '../../shell/permissions'
import { systemInfo } from '../../shell/system'

export type PermissionStatus = Authorization | 'unknown'
export type PermissionField =
  'bluetoothAuthorized' | 'locationAuthorized' | 'albumAuthorized' | 'notificationAuthorized'

/** Older versions of Android (API level below 31) don't ask the user for permission to use Bluetooth. */
const MIN_SDK_FOR_BLUETOOTH = 31

/**
 * Returns whether at least one of these Android permissions is granted. Undefined if that is unknown for all of them.
 */
function isAnyPermissionGranted(...permissionNames: string[]): boolean | undefined {
  const results = permissionNames.map((name) => checkAndroidPermission(`android.permission.${name}`))
  return results.includes(true) || (results.includes(false) ? false : undefined)
}
const toPermissionStatus = (isGranted?: boolean) =>
  isGranted === undefined ? 'unknown' : isGranted ? 'authorized' : 'denied'

/**
 * Returns which permissions the user has given to the app. On Android, the single permissions are more reliable than
 * the general settings.
 */
export function readPermissions(): Record<PermissionField, PermissionStatus> {
  const settings = getAuthorizationSettings()
  const permissions: Record<PermissionField, PermissionStatus> = {
    bluetoothAuthorized: settings.bluetoothAuthorized ?? 'unknown',
    locationAuthorized: settings.locationAuthorized ?? 'unknown',
    albumAuthorized: settings.albumAuthorized ?? settings.cameraAuthorized ?? 'unknown',
    notificationAuthorized: settings.notificationAuthorized ?? 'unknown',
  }
  if (systemInfo().platform !== 'android') return permissions

  const sdk = getAndroidSdkLevel()
  const isNearbyGranted = isAnyPermissionGranted('BLUETOOTH_CONNECT', 'BLUETOOTH_SCAN')
  if (sdk || isNearbyGranted) {
    permissions.bluetoothAuthorized = toPermissionStatus(sdk < MIN_SDK_FOR_BLUETOOTH || isNearbyGranted)
  }
  permissions.locationAuthorized = toPermissionStatus(
    isAnyPermissionGranted('ACCESS_FINE_LOCATION', 'ACCESS_COARSE_LOCATION'),
  )
  permissions.albumAuthorized = toPermissionStatus(
    isAnyPermissionGranted('READ_MEDIA_IMAGES', 'WRITE_EXTERNAL_STORAGE'),
  )
  return permissions
}

const isGranted = (status: PermissionStatus) => status === 'authorized' || status === true
const isDenied = (status: PermissionStatus) => status === 'denied' || status === false

export function getStatusText(status: PermissionStatus): string {
  if (isGranted(status)) return '已授权'
  if (isDenied(status)) return '已拒绝'
  return status === 'not determined' ? '未决定' : '去设置'
}

export const getStatusClass = (status: PermissionStatus) => ({
  'is-authorized': isGranted(status),
  'is-denied': isDenied(status),
})
