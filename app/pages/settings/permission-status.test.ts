import { afterEach, expect, test, vi } from 'vitest'
import { simulatedPhone, type Platform } from '../../shell/simulated-phone'
import { getStatusText, readPermissions } from './permission-status'

const { platform, permissions } = simulatedPhone
const initialPermissions = { ...permissions }
afterEach(() => {
  Object.assign(simulatedPhone, { platform, permissions: initialPermissions })
  vi.restoreAllMocks()
})

test.each<[Platform, string, string]>([
  ['ios', 'iPhone; CPU iPhone OS 17_1', 'denied'],
  ['android', 'Linux; Android 12; Phone', 'denied'],
  // Android 11 doesn't ask for this permission.
  ['android', 'Linux; Android 11; Phone', 'authorized'],
  ['android', 'Linux', 'denied'],
])('on %s (%s), returns %s if the user has refused Bluetooth', (platformName, userAgent, bluetooth) => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(userAgent)
  Object.assign(simulatedPhone, {
    platform: platformName,
    permissions: { ...initialPermissions, bluetooth: false, notifications: false },
  })
  expect(readPermissions()).toEqual({
    bluetoothAuthorized: bluetooth,
    locationAuthorized: 'authorized',
    albumAuthorized: 'authorized',
    notificationAuthorized: 'denied',
  })
})

test.each([
  [true, '已授权'],
  ['denied', '已拒绝'],
  ['not determined', '未决定'],
  ['unknown', '去设置'],
] as const)('for the status %s, returns %s', (status, text) => expect(getStatusText(status)).toBe(text))
