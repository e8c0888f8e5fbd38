import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { hexToRgb, rgbToHex } from '../../data/general/colours'
import { overlays } from '../../shell/overlays'
import { storage } from '../../shell/storage'
import { mountComponent, tap } from '../../testing/mount'
import ColorPicker from './ColorPicker.vue'
import FavoriteColorSelector from './FavoriteColorSelector.vue'
import { colourAt, placeOf } from './palette'

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 })
  // Touches made by a script cannot be captured.
  vi.spyOn(Element.prototype, 'setPointerCapture').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test.each([
  ['the top left corner', { x: 0, y: 0 }, '#FF0000', { x: 0, y: 0 }],
  ['the bottom right corner', { x: 1, y: 1 }, '#FFBFBF', { x: 0, y: 1 }],
  ['the middle', { x: 0.5, y: 0.5 }, '#60FFFF', { x: 0.5, y: 0.5 }],
])('the palette has a colour at %s and finds it again', (_, place, hex, found) => {
  const colour = colourAt(place)
  expect(rgbToHex(colour)).toBe(hex)
  const { x, y } = placeOf(colour)
  expect([x, y]).toEqual([expect.closeTo(found.x, 2), expect.closeTo(found.y, 2)])
})

test.each([
  ['#808080', { x: 0, y: 0.67 }],
  ['#000000', { x: 0, y: 0 }],
  ['#FFFFFF', { x: 0, y: 1 }],
])('%s, which the palette does not have, has its nearest place', (hex, { x, y }) => {
  expect(placeOf(hexToRgb(hex)!)).toEqual({ x, y: expect.closeTo(y, 1) })
})

type Told = [event: string, ...details: unknown[]][]

async function open(given: Record<string, unknown> = {}) {
  const told: Told = []
  const tell = (event: string) => (detail?: unknown) => told.push(detail === undefined ? [event] : [event, detail])
  const { props } = mountComponent<Record<string, unknown>>(ColorPicker, {
    show: true,
    value: '#0000FF',
    onChange: ({ hex }: { hex: string }) => told.push(['change', hex]),
    onClose: tell('close'),
    'onSelect-favorite': tell('favourite'),
    'onBrightness-input': tell('brightness'),
    ...given,
  })
  await nextTick()
  const palette = () => document.querySelector<HTMLElement>('.palette')!
  const touch = async (type: string, x: number, y: number) => {
    const { left, top, width, height } = palette().getBoundingClientRect()
    const at = { clientX: left + x * width, clientY: top + y * height, bubbles: true }
    palette().dispatchEvent(new PointerEvent(type, at))
    await nextTick()
  }
  const pick = async (x: number, y: number) => {
    await touch('pointerdown', 0.3, 0.3)
    await touch('pointermove', x, y)
    await touch('pointerup', x, y)
  }
  const cursor = () => {
    const { left, top } = palette().querySelector<HTMLElement>('i')!.style
    return [left, top].map((part) => Math.round(parseFloat(part)))
  }
  const shown = () => document.querySelector('.current')!.textContent
  return { props, told, touch, pick, cursor, shown }
}
const recent = () => storage.get('color_picker_recent_colors')

test('choices are told at once, then twice a second at most, the last one always', async () => {
  const { told, pick } = await open()
  await pick(0, 0)
  expect(told).toEqual([['change', '#FF0000']])
  vi.advanceTimersByTime(100)
  await pick(1 / 3, 0)
  vi.advanceTimersByTime(100)
  await pick(0.5, 0)
  vi.advanceTimersByTime(299)
  expect(told).toHaveLength(1)
  vi.advanceTimersByTime(1)
  expect(told.slice(1)).toEqual([['change', '#00FFFF']])
  expect(recent()).toBeUndefined()
  vi.advanceTimersByTime(700)
  expect(recent()).toEqual(['#00FFFF'])
})

test.each([
  ['closing', '关闭', ['close']],
  ['a favourite', '收藏2', ['favourite', 1]],
])('a choice that still waits goes before %s', async (_, button, last) => {
  const { told } = await open({ favoriteColors: ['#111111', '#222222'] })
  await tap('#FF0000')
  await tap('#00FF00')
  await tap(button)
  expect(told).toEqual([['change', '#FF0000'], ['change', '#00FF00'], last])
  vi.advanceTimersByTime(2000)
  expect(told).toHaveLength(3)
})

test('with confirmation only the last choice is told', async () => {
  const { told, pick } = await open({ requireConfirm: true })
  await pick(0, 0)
  await tap('#00FF00')
  vi.advanceTimersByTime(2000)
  expect(told).toEqual([])
  await tap('确认')
  expect(told).toEqual([['change', '#00FF00'], ['close']])
  expect(recent()).toEqual(['#00FF00'])
})

test('the cursor follows the light, but not back to choices that the user has left behind', async () => {
  const { props, cursor, pick, touch, shown } = await open()
  expect(cursor()).toEqual([67, 0])
  props.value = '#FFBFBF'
  await nextTick()
  expect(cursor()).toEqual([0, 100])

  await pick(0.25, 0.5)
  await touch('pointerdown', 0.5, 0.5)
  props.value = '#FF0000'
  await nextTick()
  expect(cursor()).toEqual([50, 50])
  await touch('pointerup', 0.5, 0.5)
  props.value = '#AFFF60'
  await nextTick()
  expect(shown()).toContain('#60FFFF')

  vi.advanceTimersByTime(1000)
  props.value = '#0000FF'
  await nextTick()
  expect(shown()).toContain('#0000FF')
})

test('it opens where the colour was picked, else by its hue', async () => {
  const { props, cursor, pick } = await open()
  const reopenWith = async (value: string) => {
    props.show = false
    await nextTick()
    Object.assign(props, { show: true, value })
    await nextTick()
    return cursor()
  }
  await pick(1, 1)
  await tap('关闭')
  expect(await reopenWith('#FFBFBF')).toEqual([100, 100])
  await tap('#00FF00')
  await tap('关闭')
  expect(await reopenWith('#FFBFBF')).toEqual([0, 0])
})

test.each([
  ['rgb(1, 2, 3)', '#FFFFFF'],
  ['#f80', '#f80'],
  ['', '#AA0000'],
])('a start from "%s" is a start from %s', async (value, colour) => {
  storage.set('color_picker_recent_colors', ['#AA0000'])
  const { shown } = await open({ value })
  expect(shown()).toContain(colour)
})

test('recent colours: newest first, each once, eight at most', async () => {
  const old = ['#1', '#2', '#3', '#4', '#5', '#6', '#7', '#FFB6C1']
  storage.set('color_picker_recent_colors', old)
  await open({ value: '#ffb6c1' })
  await tap('关闭')
  expect(recent()).toEqual(['#FFB6C1', ...old.slice(0, 7)])
  await tap('#FF0000')
  vi.advanceTimersByTime(1000)
  expect(recent()).toEqual(['#FF0000', '#FFB6C1', ...old.slice(0, 6)])
})

test('FavoriteColorSelector tells a confirmed choice and forgets one that was not', async () => {
  const onConfirm = vi.fn()
  const favoriteColors = ['#111111', '#222222', '#333333']
  const { props } = mountComponent<Record<string, unknown>>(FavoriteColorSelector, {
    show: true,
    favoriteColors,
    onConfirm,
  })
  await nextTick()
  const rows = () => [...document.querySelectorAll<HTMLElement>('[role=radio]')]
  await tap('确定')
  expect(onConfirm).not.toHaveBeenCalled()
  expect(overlays.toast?.title).toBe('请选择一个颜色')
  rows()[2].click()
  await tap('确定')
  expect(onConfirm).toHaveBeenCalledExactlyOnceWith({ index: 2, color: '#333333' })

  Object.assign(props, { show: false, value: 1 })
  await nextTick()
  props.show = true
  await nextTick()
  expect(rows().map((row) => row.ariaChecked)).toEqual(['false', 'true', 'false'])
})
