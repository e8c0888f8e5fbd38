import { afterEach, expect, test, vi } from 'vitest'
import { tapButton, unmountAll } from '../../../testing/mount'
import { createDelayedReplies, openCard } from '../device-link/testing'

afterEach(() => {
  unmountAll()
  vi.unstubAllGlobals()
})

const getSwitch = (host: HTMLElement) => host.querySelector<HTMLElement>('[role=switch]')!

test('switches a fan on, starts it in its lowest gear and tracks both operations', async () => {
  const fan = await openCard('fan', { fan_on: false, fan_gear: 0, gateway_active: true })
  const { host, waitForToast, trackOperation, getPropertyWrites } = fan
  expect(host.querySelector<HTMLElement>('.gears')!.inert).toBe(true)
  await tapButton('风扇控制')
  await waitForToast('风扇已打开')
  await tapButton('3档')
  await waitForToast('请先打开风扇')
  await tapButton('1档')
  await waitForToast('风扇已设置为1档')
  expect(getPropertyWrites()).toEqual([
    ['a', 'fan_on', true],
    ['a', 'fan_gear', 1],
  ])
  expect(trackOperation.mock.calls).toEqual([
    ['fan', 'switch', { status: 'on', gear_level: 1 }],
    ['fan', 'gear_adjust', { status: 'on', gear_level: 1 }],
  ])
})

test.each([
  ['fan', { fan_on: true, fan_gear: 1, gateway_active: false }, '未接入上盖', 1],
  ['wave', { wave_on: true, wave_gear: 1, wave_module_active: 0 }, '需要购买造浪硬件设备后才能使用此功能', 0],
])('disables a %s whose hardware is missing, and says what is missing', async (id, values, tip, writeCount) => {
  const { host, waitForToast, getPropertyWrites } = await openCard(id, values)
  expect(host.textContent).toContain(tip)
  expect(host.querySelector<HTMLElement>('.body')!.inert).toBe(true)
  expect(getSwitch(host).ariaChecked).toBe('false')
  getSwitch(host).click()
  await waitForToast(writeCount ? '风扇已关闭' : tip)
  expect(getPropertyWrites()).toHaveLength(writeCount)
})

test('returns to the previous gear if the device rejects a new one', async () => {
  const { replies, host, waitForToast } = await openCard('filter', { filter_on: true, filter_gear: 2 })
  replies['POST /app-api/iot/device/a/property/set'] = new Error('Failed to fetch')
  await tapButton('4档')
  expect(host.querySelector('[aria-pressed=true]')!.textContent).toBe('4档')
  await waitForToast('过滤设置失败')
  expect(host.querySelector('[aria-pressed=true]')!.textContent).toBe('2档')
})

test('shows only the last result after two quick taps on a switch', async () => {
  const { replies, waitForToast, toasts, getPropertyWrites } = await openCard('filter', {
    filter_on: true,
    filter_gear: 2,
  })
  const slow = createDelayedReplies()
  replies['POST /app-api/iot/device/a/property/set'] = slow.waitForReply
  await tapButton('过滤控制')
  await tapButton('过滤控制')
  slow.sendReply(0, { code: 0 })
  await vi.waitFor(() => expect(getPropertyWrites()).toHaveLength(2))
  slow.sendReply(1, { code: 0 })
  await waitForToast('过滤已打开')
  expect(toasts).not.toContainEqual(expect.objectContaining({ title: '过滤已关闭' }))
})
