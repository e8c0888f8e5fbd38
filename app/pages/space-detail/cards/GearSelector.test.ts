import { afterEach, expect, test, vi } from 'vitest'
import { tapButton, unmountAll } from '../../../testing/mount'
import { delayed, openCard } from '../device-link/testing'

afterEach(() => {
  unmountAll()
  vi.unstubAllGlobals()
})

const getSwitch = (host: HTMLElement) => host.querySelector<HTMLElement>('[role=switch]')!

test('switches a fan on, starts it in its lowest gear and tracks both operations', async () => {
  const fan = await openCard('fan', { fan_on: false, fan_gear: 0, gateway_active: true })
  const { host, shows, trackOperation, writes } = fan
  expect(host.querySelector<HTMLElement>('.gears')!.inert).toBe(true)
  await tapButton('风扇控制')
  await shows('风扇已打开')
  await tapButton('3档')
  await shows('请先打开风扇')
  await tapButton('1档')
  await shows('风扇已设置为1档')
  expect(writes()).toEqual([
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
  const { host, shows, writes } = await openCard(id, values)
  expect(host.textContent).toContain(tip)
  expect(host.querySelector<HTMLElement>('.body')!.inert).toBe(true)
  expect(getSwitch(host).ariaChecked).toBe('false')
  getSwitch(host).click()
  await shows(writeCount ? '风扇已关闭' : tip)
  expect(writes()).toHaveLength(writeCount)
})

test('returns to the previous gear if the device rejects a new one', async () => {
  const { answers, host, shows } = await openCard('filter', { filter_on: true, filter_gear: 2 })
  answers['POST /app-api/iot/device/a/property/set'] = new Error('Failed to fetch')
  await tapButton('4档')
  expect(host.querySelector('[aria-pressed=true]')!.textContent).toBe('4档')
  await shows('过滤设置失败')
  expect(host.querySelector('[aria-pressed=true]')!.textContent).toBe('2档')
})

test('shows only the last result after two quick taps on a switch', async () => {
  const { answers, shows, toasts, writes } = await openCard('filter', { filter_on: true, filter_gear: 2 })
  const slow = delayed()
  answers['POST /app-api/iot/device/a/property/set'] = slow.answer
  await tapButton('过滤控制')
  await tapButton('过滤控制')
  slow.reply(0, { code: 0 })
  await vi.waitFor(() => expect(writes()).toHaveLength(2))
  slow.reply(1, { code: 0 })
  await shows('过滤已打开')
  expect(toasts).not.toContainEqual(expect.objectContaining({ title: '过滤已关闭' }))
})
