import {
  getAndroidSdkLevel,
  getAuthorizationSettings,
  checkAndroidPermission,
  type Authorization,
} from '../../shell/permissions'
import { systemInfo } from '../../shell/system'

export type PermissionStatus = Authorization | 'unknown'
export type AskedPermission =
  'bluetoothAuthorized' | 'locationAuthorized' | 'albumAuthorized' | 'notificationAuthorized'

/** From this level on, Android asks the user about devices nearby. */
const ASKS_FOR_BLUETOOTH = 31

/** Undefined when the phone tells of none. */
function isAnyGranted(...names: string[]): boolean | undefined {
  const answers = names.map((name) => checkAndroidPermission(`android.permission.${name}`))
  return answers.includes(true) || (answers.includes(false) ? false : undefined)
}
const decided = (isYes?: boolean) => (isYes === undefined ? 'unknown' : isYes ? 'authorized' : 'denied')

/** What the phone lets the app do. Android's own word counts more than its list. */
export function readPermissions(): Record<AskedPermission, PermissionStatus> {
  const told = getAuthorizationSettings()
  const permissions: Record<AskedPermission, PermissionStatus> = {
    bluetoothAuthorized: told.bluetoothAuthorized ?? 'unknown',
    locationAuthorized: told.locationAuthorized ?? 'unknown',
    albumAuthorized: told.albumAuthorized ?? told.cameraAuthorized ?? 'unknown',
    notificationAuthorized: told.notificationAuthorized ?? 'unknown',
  }
  if (systemInfo().platform !== 'android') return permissions

  const sdk = getAndroidSdkLevel()
  const isNearbyGranted = isAnyGranted('BLUETOOTH_CONNECT', 'BLUETOOTH_SCAN')
  if (sdk || isNearbyGranted) {
    permissions.bluetoothAuthorized = decided(sdk < ASKS_FOR_BLUETOOTH || isNearbyGranted)
  }
  permissions.locationAuthorized = decided(isAnyGranted('ACCESS_FINE_LOCATION', 'ACCESS_COARSE_LOCATION'))
  permissions.albumAuthorized = decided(isAnyGranted('READ_MEDIA_IMAGES', 'WRITE_EXTERNAL_STORAGE'))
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
