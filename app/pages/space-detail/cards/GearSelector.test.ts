import { afterEach, expect, test, vi } from 'vitest'
import { tapButton, unmountAll } from '../../../testing/mount'
import { delayed, openCard } from '../device-link/testing'

afterEach(() => {
  unmountAll()
  vi.unstubAllGlobals()
})

const switchOf = (host: HTMLElement) => host.querySelector<HTMLElement>('[role=switch]')!

test('a fan is switched on, starts with its lowest gear, and each change is counted', async () => {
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
])('a %s whose hardware is missing says so and rests', async (id, values, tip, written) => {
  const { host, shows, writes } = await openCard(id, values)
  expect(host.textContent).toContain(tip)
  expect(host.querySelector<HTMLElement>('.body')!.inert).toBe(true)
  expect(switchOf(host).ariaChecked).toBe('false')
  switchOf(host).click()
  await shows(written ? '风扇已关闭' : tip)
  expect(writes()).toHaveLength(written)
})

test('a refused gear goes back', async () => {
  const { answers, host, shows } = await openCard('filter', { filter_on: true, filter_gear: 2 })
  answers['POST /app-api/iot/device/a/property/set'] = new Error('Failed to fetch')
  await tapButton('4档')
  expect(host.querySelector('[aria-pressed=true]')!.textContent).toBe('4档')
  await shows('过滤设置失败')
  expect(host.querySelector('[aria-pressed=true]')!.textContent).toBe('2档')
})

test('of two taps on a switch only the last is told', async () => {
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
