import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { rgbToNumber } from '../../../../data/general/colours'
import { storage } from '../../../../shell/storage'
import { tapButton, unmountAll } from '../../../../testing/mount'
import { delayed, device, openCard, openHome } from '../../device-link/testing'
import { forPanel } from './useBackLight'
import { useLight } from './useLight'

const SET_A = 'POST /app-api/iot/device/a/property/set'
const REFUSED = { code: 1001, msg: '设备忙' }
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  unmountAll()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const LIT = {
  light_on: true,
  light_brightness: 30,
  light_color: 0xff0000,
  light_ctrl_sele_silent: 0,
  favorite_color_array: [0xffd700, 0x2255aa],
  favorite_color_index: 255,
  back_light_on: true,
  back_light_color: 0x112233,
  gateway_active: true,
}

async function open(id = 'light', values: Record<string, unknown> = {}) {
  const card = await openCard(id, { ...LIT, ...values }, openHome([device('a'), device('b')]))
  Object.assign(card.values.b, LIT, { light_brightness: 60 })
  const find = <Type extends HTMLElement>(selector: string) => card.host.querySelector<Type>(selector)!
  return {
    ...card,
    isOn: () => find('[role=switch]').ariaChecked === 'true',
    brightness: () => find('.number').textContent,
    pressed: () => [...card.host.querySelectorAll('[aria-pressed=true]')].map((one) => one.textContent!.trim()),
    /** Puts a finger on the slider, and takes it off unless told otherwise. */
    async slide(percent: number, isReleased = true) {
      const input = find<HTMLInputElement>('input[type=range]')
      input.valueAsNumber = percent
      input.dispatchEvent(new Event('input'))
      if (isReleased) input.dispatchEvent(new Event('change'))
      await nextTick()
    },
  }
}

test('a dragged slider sends once, when the finger leaves, and stays where it was put', async () => {
  const { slide, brightness, writes, values, link } = await open()
  for (const percent of [40, 55, 70]) await slide(percent, false)
  expect([brightness(), writes()]).toEqual(['亮度：70%', []])
  await slide(70)
  expect(writes()).toEqual([['a', 'light_brightness', 70]])
  await pass(1000)
  values.a.light_brightness = 50
  link.refresh()
  await pass(8000)
  expect(brightness()).toBe('亮度：70%')
  await pass(1000)
  expect(brightness()).toBe('亮度：50%')
  expect(writes()).toHaveLength(1)
})

test('a device that keeps saying something else is told five more times', async () => {
  const { slide, answers, writes } = await open()
  answers[SET_A] = { code: 0 }
  await slide(70)
  await pass(5000)
  expect(writes()).toHaveLength(6)
})

test('a device that cannot be reached is tried three more times, without a word', async () => {
  const { slide, brightness, answers, writes, toasts } = await open()
  answers[SET_A] = REFUSED
  await slide(70)
  await pass(9000)
  expect(writes()).toHaveLength(4)
  expect([brightness(), toasts]).toEqual(['亮度：70%', []])
})

test.each<[string, (card: Awaited<ReturnType<typeof open>>) => unknown, unknown[][]]>([
  ['a newer release', ({ slide }) => slide(20), [['a', 'light_brightness', 20]]],
  ['another device', () => tapButton('设备b在线'), []],
  ['another lamp', () => tapButton('左灯'), [['a', 'light_ctrl_sele_silent', 1]]],
  ['leaving the page', unmountAll, []],
])('%s ends the tries with an old brightness', async (_, act, later) => {
  const card = await open()
  const works = card.answers[SET_A]
  card.answers[SET_A] = REFUSED
  await card.slide(70)
  await pass(500)
  card.answers[SET_A] = works
  void act(card)
  await pass(5000)
  expect(card.writes()).toEqual([['a', 'light_brightness', 70], ...later])
})

test('the switch moves with the tap, and goes back when the device refuses', async () => {
  const { isOn, answers, writes, toasts } = await open()
  await tapButton('灯光控制')
  expect([isOn(), writes()]).toEqual([false, [['a', 'light_on', false]]])
  await pass(2000)
  expect(toasts.at(-1)).toEqual({ type: 'light', switchState: false })
  answers[SET_A] = REFUSED
  await tapButton('灯光控制')
  expect(isOn()).toBe(true)
  await pass(0)
  expect([isOn(), toasts.at(-1)]).toEqual([false, { title: '设备忙', type: 'error', simple: true }])
})

test('another lamp brings its own light, and its own switch', async () => {
  const { answers, pressed, brightness, isOn, writes } = await open()
  await tapButton('灯光控制')
  const slow = delayed()
  answers[SET_A] = slow.answer
  await tapButton('左灯')
  expect(pressed()).toContain('左灯')
  await pass(0)
  slow.reply(0, { code: 0, data: [{ light_on: true, light_brightness: 40, favorite_color_index: 1 }] })
  await pass(0)
  expect([brightness(), isOn(), pressed()]).toEqual(['亮度：40%', true, ['设备a在线', '左灯', '收藏2']])
  await tapButton('左灯')
  await tapButton('灯光控制')
  expect(writes().slice(1)).toEqual([
    ['a', 'light_ctrl_sele_silent', 1],
    ['a', 'light_on', false],
  ])
})

test('a favourite is lit, marked and counted, whichever it is', async () => {
  const { answers, pressed, toasts, trackOperation, writes } = await open()
  await tapButton('收藏2')
  await pass(0)
  expect([writes(), pressed()]).toEqual([[['a', 'favorite_color_index', 1]], ['设备a在线', '全部', '收藏2']])
  expect(toasts.at(-1)).toMatchObject({ title: '设置成功', duration: 1000, centered: true })
  expect(trackOperation).toHaveBeenCalledExactlyOnceWith('light', 'preset', { preset_id: 1, preset_name: '收藏2' })

  answers[SET_A] = REFUSED
  await tapButton('收藏1')
  await pass(0)
  expect(pressed()).toContain('收藏2')
  expect(toasts.at(-1)).toMatchObject({ title: '设置失败' })
  expect(trackOperation).toHaveBeenCalledOnce()
})

test('any favourite can be given another colour; the device gets all of them', async () => {
  const home = openHome()
  home.values.a = LIT
  const link = home.openLink()
  const lamp = link.deviceFor({ id: 'light', fits: () => true })
  await link.takeDevices(home.devices)
  const { favorites, saveCustomColor } = useLight(lamp, { trackOperation: () => {}, openCustomColor: () => {} })
  await saveCustomColor('#FF0000', 0)
  await saveCustomColor('#00FF00', 1)
  expect(home.writes().at(-1)).toEqual(['a', 'favorite_color_array', [0xff0000, 0x00ff00]])
  expect(home.toasts.at(-1)).toMatchObject({ title: '颜色已保存', centered: true })
  home.answers[SET_A] = REFUSED
  await saveCustomColor('#0000FF', 1)
  expect(home.toasts.at(-1)).toMatchObject({ title: '保存失败' })
  expect(favorites.value).toEqual(['#FF0000', '#00FF00'])
})

test('the light follows the colour sheet in order, without a word unless it fails', async () => {
  const { answers, pressed, toasts, writes } = await open('light', { favorite_color_index: 0 })
  await tapButton('自定义颜色')
  const slow = delayed()
  answers[SET_A] = slow.answer
  for (const color of ['#FF0000', '#FFFF00', '#00FF00']) {
    await tapButton(color)
    await pass(500)
  }
  slow.reply(0, { code: 0 })
  await pass(0)
  slow.reply(1, { code: 0 })
  await pass(0)
  expect(writes().map(([, , value]) => value)).toEqual([0xff0000, 0x00ff00])
  expect([pressed(), toasts]).toEqual([['设备a在线', '全部'], []])
  expect(storage.get('pet_recent_colors')).toHaveLength(3)
  answers[SET_A] = REFUSED
  await tapButton('#0000FF')
  await pass(500)
  expect(toasts).toEqual([{ title: '颜色设置失败', type: 'error', simple: true, duration: 1500 }])
})

test('the back light takes a favourite as a colour, and marks it as long as it shines in it', async () => {
  const { pressed, writes, values, link } = await open('backLight')
  await tapButton('收藏1')
  await pass(0)
  expect([writes(), pressed()]).toEqual([[['a', 'back_light_color', 0xffed00]], ['设备a在线', '收藏1']])
  values.a.back_light_color = 0x123456
  await pass(10_000)
  link.refresh()
  await pass(0)
  expect(pressed()).toEqual(['设备a在线'])
})

test.each([
  ['#2255AA', 0x2255aa],
  ['FFD700', 0xffed00],
  ['#FAFA3B', 0xffff3b],
  ['', 0],
])('the back light shows "%s" as %i', (hex, value) => expect(rgbToNumber(forPanel(hex))).toBe(value))
