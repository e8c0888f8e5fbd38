import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, watch, type EffectScope } from 'vue'
import { storage } from '../../../../shell/storage'
import { delayed, device, modelWith, openHome } from '../../device-link/testing'
import { hexToRGB, useBackLight } from './useBackLight'
import { useBrightness } from './useBrightness'
import { useCustomColor } from './useCustomColor'
import { useLight } from './useLight'

const SET_A = 'POST /app-api/iot/device/a/property/set'
const REFUSED = { code: 1001, msg: '设备忙' }
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
let card: EffectScope

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  card.stop()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const CAN = [
  'light_on',
  'light_brightness',
  'light_color',
  'light_ctrl_sele_silent',
  'lighting_effect',
  'back_light_on',
]
const LIT = { light_on: true, light_brightness: 30, back_light_on: true, favorite_color_array: [0xffd700, 0x2255aa] }

async function open(values: Record<string, unknown> = {}) {
  const home = openHome([device('a'), device('b')])
  home.answers['GET /app-api/iot/device/product/tank'] = { code: 0, data: { metadata: modelWith(...CAN) } }
  Object.assign(home.values, { a: { ...LIT, ...values }, b: { ...LIT, light_brightness: 60 } })
  const link = home.openLink()
  await link.takeDevices(home.devices)
  const feedback = { show: home.toasts.push.bind(home.toasts), hide: () => {}, showConfirm: async () => true }
  const trackOperation = vi.fn()
  card = effectScope()
  const color = useCustomColor(link, feedback, 'light')
  return {
    home,
    link,
    trackOperation,
    color,
    light: useLight(link, { trackOperation, ...color }),
    backLight: useBackLight(link),
    brightness: card.run(() => useBrightness(link))!,
    /** What was written, and to which device. */
    writes: () =>
      home.writes().map(({ path, body }) => {
        const { propertyId, value } = body as { propertyId: string; value: unknown }
        return [path.split('/')[4], propertyId, value]
      }),
  }
}
const released = (value: number) => ({ detail: { value } })

test('a dragged slider sends once, when the finger leaves, and stays where it was put', async () => {
  const { home, link, brightness, writes } = await open()
  for (const value of [40, 55, 70]) brightness.handleBrightnessInput(value)
  link.resume()
  link.startAutoRefresh()
  await pass(7000)
  expect([link.cards.lightBrightness, writes()]).toEqual([70, []])

  void brightness.onBrightnessChange(released(69.6))
  expect(writes()).toEqual([['a', 'light_brightness', 70]])
  await pass(1000)
  home.values.a.light_brightness = 50
  await pass(8000)
  expect(link.cards).toMatchObject({ lightBrightness: 70, deviceLightBrightness: 50 })
  await pass(3000)
  expect(link.cards.lightBrightness).toBe(50)
  expect(writes()).toHaveLength(1)
  link.close()
})

test('a device that keeps saying something else is told five more times', async () => {
  const { link, brightness, writes } = await open()
  const stubborn = () => (link.cards.deviceLightBrightness = 50)
  card.run(() => watch(() => link.cards.deviceLightBrightness, stubborn))
  void brightness.onBrightnessChange(released(70))
  await pass(5000)
  expect(writes()).toHaveLength(6)
  expect(link.cards.lightBrightness).toBe(70)
})

test('a device that cannot be reached is tried three more times, without a word', async () => {
  const { home, link, brightness, writes } = await open()
  home.answers[SET_A] = REFUSED
  void brightness.onBrightnessChange(released(70))
  await pass(9000)
  expect(writes()).toHaveLength(4)
  expect([link.cards.lightBrightness, home.toasts]).toEqual([70, []])
})

test.each<[string, (page: Awaited<ReturnType<typeof open>>) => unknown, unknown[][]]>([
  ['a newer release', ({ brightness }) => brightness.onBrightnessChange(released(20)), [['a', 'light_brightness', 20]]],
  ['another device', ({ link }) => link.handleComponentDeviceSelect(device('b'), 'light'), []],
  ['another lamp', ({ light }) => light.selectLightCtrlMode(1), [['a', 'light_ctrl_sele_silent', 1]]],
  ['leaving the page', () => card.stop(), []],
])('%s ends the tries with an old brightness', async (_, act, later) => {
  const page = await open()
  const works = page.home.answers[SET_A]
  page.home.answers[SET_A] = REFUSED
  void page.brightness.onBrightnessChange(released(70))
  await pass(500)
  page.home.answers[SET_A] = works
  void act(page)
  await pass(5000)
  expect(page.writes()).toEqual([['a', 'light_brightness', 70], ...later])
})

test('the light is switched once however often it is tapped, and stays as it is when the device refuses', async () => {
  const { home, link, light, writes } = await open()
  void light.toggleLight()
  void light.toggleLight()
  await pass(100)
  void light.toggleLight()
  expect([writes(), link.cards.lightStatus]).toEqual([[['a', 'light_on', false]], false])
  expect(home.toasts.at(-1)).toEqual({ type: 'light', switchState: false })
  await pass(2000)
  home.answers[SET_A] = REFUSED
  await light.toggleLight()
  expect([home.toasts.at(-1), link.cards.lightStatus]).toEqual([
    { message: '设备忙', type: 'error', simple: true },
    false,
  ])
})

test('another lamp brings its own light; an answer without one keeps the choice', async () => {
  const { home, link, light, writes } = await open({ light_ctrl_sele_silent: 0 })
  await light.selectLightCtrlMode(0)
  expect(writes()).toEqual([])
  const left = { light_on: true, light_brightness: 40, light_color: 255, favorite_color_index: 255 }
  home.answers[SET_A] = { code: 0, data: [left] }
  await light.selectLightCtrlMode(1)
  const shown = { lightBrightness: 40, customLightColor: '#0000FF', favoriteColorIndex: 255, lightCtrlSeleSilent: 1 }
  expect(link.cards).toMatchObject(shown)
  await pass(1000)
  home.answers[SET_A] = { code: 0 }
  await light.selectLightCtrlMode(2)
  expect(link.cards).toMatchObject(shown)
  expect(home.toasts.at(-1)).toBe('hide')
})

test('what was asked before the lamp changed says nothing of the new one', async () => {
  const { home, link, light } = await open({ light_ctrl_sele_silent: 0 })
  const slow = delayed()
  home.answers['GET /app-api/iot/device/instance/a/properties/latest'] = slow.answer
  void link.loadDevicePropertiesForComponent('a')
  home.answers[SET_A] = { code: 0, data: [{ light_brightness: 40 }] }
  await light.selectLightCtrlMode(1)
  slow.reply(0, { code: 0, data: [{ property: 'light_brightness', value: 30 }] })
  await pass(0)
  expect(link.cards).toMatchObject({ lightCtrlSeleSilent: 1, lightBrightness: 40 })
})

test('a lamp that somebody else chose shows with its own light, whatever the user has just done', async () => {
  const { home, link, brightness, writes } = await open({ light_ctrl_sele_silent: 0 })
  home.answers[SET_A] = REFUSED
  void brightness.onBrightnessChange(released(70))
  home.values.a = { ...LIT, light_ctrl_sele_silent: 1, light_brightness: 40 }
  await link.loadDevicePropertiesForComponent('a')
  expect(link.cards).toMatchObject({ lightCtrlSeleSilent: 1, lightBrightness: 40 })
  await pass(5000)
  expect(writes()).toHaveLength(1)
})

test('a favourite is lit, marked and counted', async () => {
  const { home, link, light, trackOperation, writes } = await open()
  await light.selectFavoriteColor(1)
  expect(writes()).toEqual([['a', 'favorite_color_index', 1]])
  expect(link.cards).toMatchObject({ favoriteColorIndex: 1, customLightColor: '#2255AA' })
  expect(home.toasts.at(-1)).toMatchObject({ message: '设置成功', duration: 1000, centered: true })
  expect(trackOperation).toHaveBeenCalledExactlyOnceWith('light', 'preset', { preset_id: 1, preset_name: '收藏2' })

  home.answers[SET_A] = REFUSED
  await light.selectFavoriteColor(0)
  expect(link.cards.favoriteColorIndex).toBe(1)
  expect(home.toasts.at(-1)).toMatchObject({ message: '设置失败' })
  expect(trackOperation).toHaveBeenCalledOnce()
})

test('an effect is shown once the device has it; a colour of its own leads to the sheet', async () => {
  const { home, link, light, color, writes } = await open()
  await light.selectLightMode('warm_white')
  expect([writes(), link.cards.lightMode]).toEqual([[['a', 'lighting_effect', 'warm_white']], 'warm_white'])
  await pass(2000)
  home.answers[SET_A] = REFUSED
  await light.selectLightMode('white')
  expect(home.toasts.at(-1)).toMatchObject({ message: '设备忙' })
  expect(link.cards.lightMode).toBe('warm_white')
  await light.selectLightMode('custom')
  expect(color.showLightSettings.value).toBe(true)
})

test('a favourite can be given another colour; the device gets all of them', async () => {
  const { home, link, light, writes } = await open()
  await light.saveCustomColor('#FF0000', 0)
  expect(writes()).toEqual([['a', 'favorite_color_array', [0xff0000, 0x2255aa]]])
  expect(home.toasts.at(-1)).toMatchObject({ message: '颜色已保存', centered: true })
  home.answers[SET_A] = REFUSED
  await light.saveCustomColor('#00FF00', 1)
  expect(home.toasts.at(-1)).toMatchObject({ message: '保存失败' })
  expect(link.cards.favoriteColors).toEqual(['#FF0000', '#2255AA'])
})

test('the light follows the sheet in order, without a word unless it fails', async () => {
  const { home, link, color, writes } = await open()
  const slow = delayed()
  home.answers[SET_A] = slow.answer
  void color.handleColorPickerChange({ hex: '#FF0000', rgbw: 0xff0000 })
  void color.handleColorPickerChange({ hex: '#FFFF00', rgbw: 0xffff00 })
  void color.handleColorPickerChange({ hex: '#00FF00', rgbw: 0x00ff00 })
  await pass(0)
  expect(writes()).toHaveLength(1)
  slow.reply(0, { code: 0 })
  await pass(0)
  slow.reply(1, { code: 0 })
  await pass(0)
  expect(writes().map(([, , value]) => value)).toEqual([0xff0000, 0x00ff00])
  expect(link.cards).toMatchObject({ customLightColor: '#00FF00', favoriteColorIndex: null })
  expect(home.toasts).toEqual([])
  expect(storage.get('pet_recent_colors')).toHaveLength(3)

  home.answers[SET_A] = REFUSED
  await color.handleColorPickerChange({ hex: '#0000FF', rgbw: 0x0000ff })
  expect(home.toasts).toEqual([{ message: '颜色设置失败', type: 'error', simple: true, duration: 1500 }])
  link.cards.lightStatus = false
  await color.handleColorPickerChange({ hex: '#0000FF', rgbw: 0x0000ff })
  expect(writes()).toHaveLength(3)
  color.openCustomColor()
  expect(color.showLightSettings.value).toBe(false)
  expect(home.toasts.at(-1)).toEqual({ message: '请先开启灯光', type: 'warning', simple: true })
})

test('the back light takes a favourite as a colour', async () => {
  const { home, link, backLight, writes } = await open()
  const read = () => link.loadDevicePropertiesForComponent('a')
  await backLight.selectBackLightFavoriteColor(0)
  expect(writes()).toEqual([['a', 'back_light_color', 0xffed00]])
  expect(link.cards).toMatchObject({ customBackLightColor: '#FFD700', backLightFavoriteColorIndex: 0 })
  await read()
  expect(backLight.shownFavorite.value).toBe(0)
  home.values.a.back_light_color = 0x123456
  await read()
  expect(backLight.shownFavorite.value).toBeNull()

  await backLight.toggleBackLight()
  await backLight.selectBackLightFavoriteColor(1)
  expect(writes()).toHaveLength(2)
  expect(home.toasts.at(-1)).toEqual({ message: '请先开启背景板', type: 'warning', simple: true })
})

test.each([
  ['#2255AA', 0x2255aa],
  ['FFD700', 0xffed00],
  ['#FAFA3B', 0xffff3b],
  ['', 0],
])('the back light shows "%s" as %i', (hex, value) => expect(hexToRGB(hex)).toBe(value))
