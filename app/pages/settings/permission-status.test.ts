import { afterEach, expect, test, vi } from 'vitest'
import { simulatedPhone, type Platform } from '../../shell/simulated-phone'
import { getStatusText, readPermissions } from './permission-status'

const { platform, permissions } = simulatedPhone
const before = { ...permissions }
afterEach(() => {
  Object.assign(simulatedPhone, { platform, permissions: before })
  vi.restoreAllMocks()
})

test.each<[Platform, string, string]>([
  ['ios', 'iPhone; CPU iPhone OS 17_1', 'denied'],
  ['android', 'Linux; Android 12; Phone', 'denied'],
  // Nobody is asked about devices nearby there.
  ['android', 'Linux; Android 11; Phone', 'authorized'],
  ['android', 'Linux', 'denied'],
])('%s, %s: with Bluetooth refused it reads %s', (on, userAgent, bluetooth) => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(userAgent)
  Object.assign(simulatedPhone, { platform: on, permissions: { ...before, bluetooth: false, notifications: false } })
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
] as const)('%s reads %s', (status, text) => expect(getStatusText(status)).toBe(text))
