/*
 * Drives the colour picker and the selector of favourites with pointer events and taps, while fake
 * timers move only when a test advances them. Time matters here: choices are emitted at a limited
 * rate, stored after a pause, and protect the cursor from late reports. `openPicker` collects the
 * events in one list, so tests can check their order as well as their content. The conversions
 * between position and colour are tested first, without mounting anything.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { hexToRgb, rgbToHex } from '../../data/general/colours'
import { overlays } from '../../shell/overlays'
import { storage } from '../../shell/storage'
import { mountComponent, tapButton } from '../../testing/mount'
import ColorPicker from './ColorPicker.vue'
import FavoriteColorSelector from './FavoriteColorSelector.vue'
import { getColorAt, getNearestPosition } from './palette'

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 })
  // A simulated pointer can't be captured.
  vi.spyOn(Element.prototype, 'setPointerCapture').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// The middle has hue 180 and a white share of 0.5 × 0.75 = 0.375, so its red channel is 255 ×
// 0.375 ≈ 96, or 60 in hex. The right edge has the same red as the left one, so the way back ends
// at x 0.
test.each([
  ['the top left corner', { x: 0, y: 0 }, '#FF0000', { x: 0, y: 0 }],
  ['the bottom right corner', { x: 1, y: 1 }, '#FFBFBF', { x: 0, y: 1 }],
  ['the middle', { x: 0.5, y: 0.5 }, '#60FFFF', { x: 0.5, y: 0.5 }],
])('converts %s of the palette into a colour and back', (_, position, hex, expected) => {
  const rgb = getColorAt(position)
  expect(rgbToHex(rgb)).toBe(hex)
  const { x, y } = getNearestPosition(rgb)
  expect([x, y]).toEqual([expect.closeTo(expected.x, 2), expect.closeTo(expected.y, 2)])
})

// Grey gets x 0, the column of red. Its green channel gives a white share of 128 / 255 ≈ 0.5, and
// 0.5 / 0.75 ≈ 0.67. White has a share of 1, which is capped at 0.75, so y is 1.
test.each([
  ['#808080', { x: 0, y: 0.67 }],
  ['#000000', { x: 0, y: 0 }],
  ['#FFFFFF', { x: 0, y: 1 }],
])('finds the nearest position for %s, which is not on the palette', (hex, { x, y }) => {
  expect(getNearestPosition(hexToRgb(hex)!)).toEqual({ x, y: expect.closeTo(y, 1) })
})

type EmittedEvents = [event: string, ...details: unknown[]][]

async function openPicker(initialProps: Record<string, unknown> = {}) {
  const emitted: EmittedEvents = []
  const record = (event: string) => (detail?: unknown) => emitted.push(detail === undefined ? [event] : [event, detail])
  const { props } = mountComponent<Record<string, unknown>>(ColorPicker, {
    show: true,
    value: '#0000FF',
    onChange: ({ hex }: { hex: string }) => emitted.push(['change', hex]),
    onClose: record('close'),
    'onSelect-favorite': record('favourite'),
    'onBrightness-input': record('brightness'),
    ...initialProps,
  })
  await nextTick()
  const findPalette = () => document.querySelector<HTMLElement>('.palette')!
  const touch = async (type: string, x: number, y: number) => {
    const { left, top, width, height } = findPalette().getBoundingClientRect()
    const options = { clientX: left + x * width, clientY: top + y * height, bubbles: true }
    findPalette().dispatchEvent(new PointerEvent(type, options))
    await nextTick()
  }
  // Drags from a fixed start to the given place. Only the colour at the place of release may
  // appear in the events.
  const pick = async (x: number, y: number) => {
    await touch('pointerdown', 0.3, 0.3)
    await touch('pointermove', x, y)
    await touch('pointerup', x, y)
  }
  const getCursorPercent = () => {
    const { left, top } = findPalette().querySelector<HTMLElement>('i')!.style
    return [left, top].map((part) => Math.round(parseFloat(part)))
  }
  const getShownColor = () => document.querySelector('.current')!.textContent
  return { props, emitted, touch, pick, getCursorPercent, getShownColor }
}
const getRecentColors = () => storage.get('color_picker_recent_colors')

test('emits the first choice at once, later ones at most twice a second, and never misses the last one', async () => {
  const { emitted, pick } = await openPicker()
  await pick(0, 0)
  expect(emitted).toEqual([['change', '#FF0000']])
  vi.advanceTimersByTime(100)
  await pick(1 / 3, 0)
  vi.advanceTimersByTime(100)
  await pick(0.5, 0)
  // This is 499 ms after the first choice, and the next millisecond completes the half second.
  // Green, picked in between, is replaced by cyan and never emitted.
  vi.advanceTimersByTime(299)
  expect(emitted).toHaveLength(1)
  vi.advanceTimersByTime(1)
  expect(emitted.slice(1)).toEqual([['change', '#00FFFF']])
  expect(getRecentColors()).toBeUndefined()
  // Now one second has passed since the last pick, which was at 200 ms. Only the colour the user
  // settled on is stored, so red and green are missing.
  vi.advanceTimersByTime(700)
  expect(getRecentColors()).toEqual(['#00FFFF'])
})

test.each([
  ['closing', '关闭', ['close']],
  ['a favourite', '收藏2', ['favourite', 1]],
])('emits a pending choice before %s', async (_, button, last) => {
  const { emitted } = await openPicker({ favoriteColors: ['#111111', '#222222'] })
  await tapButton('#FF0000')
  await tapButton('#00FF00')
  await tapButton(button)
  expect(emitted).toEqual([['change', '#FF0000'], ['change', '#00FF00'], last])
  // The waiting timer must have ended too, or green would be emitted twice.
  vi.advanceTimersByTime(2000)
  expect(emitted).toHaveLength(3)
})

test('emits only the last choice if it needs a confirmation', async () => {
  const { emitted, pick } = await openPicker({ requireConfirm: true })
  await pick(0, 0)
  await tapButton('#00FF00')
  vi.advanceTimersByTime(2000)
  expect(emitted).toEqual([])
  await tapButton('确认')
  expect(emitted).toEqual([['change', '#00FF00'], ['close']])
  expect(getRecentColors()).toEqual(['#00FF00'])
})

test('moves the cursor with the colour of the light, but ignores its late reports of earlier choices', async () => {
  const { props, getCursorPercent, pick, touch, getShownColor } = await openPicker()
  expect(getCursorPercent()).toEqual([67, 0])
  props.value = '#FFBFBF'
  await nextTick()
  expect(getCursorPercent()).toEqual([0, 100])

  await pick(0.25, 0.5)
  await touch('pointerdown', 0.5, 0.5)
  // A value that arrives while the finger is down must not pull the cursor away from it.
  props.value = '#FF0000'
  await nextTick()
  expect(getCursorPercent()).toEqual([50, 50])
  await touch('pointerup', 0.5, 0.5)
  // #AFFF60 is the colour at 0.25, 0.5, so this is the late report of the pick before the last
  // one.
  props.value = '#AFFF60'
  await nextTick()
  expect(getShownColor()).toContain('#60FFFF')

  vi.advanceTimersByTime(1000)
  props.value = '#0000FF'
  await nextTick()
  expect(getShownColor()).toContain('#0000FF')
})

test('opens with the cursor where the colour was picked, or else at the hue of the colour', async () => {
  const { props, getCursorPercent, pick } = await openPicker()
  const reopenWith = async (value: string) => {
    props.show = false
    await nextTick()
    Object.assign(props, { show: true, value })
    await nextTick()
    return getCursorPercent()
  }
  await pick(1, 1)
  await tapButton('关闭')
  // #FFBFBF lies at both lower corners. The remembered pick selects the right one, which the
  // colour alone can't tell.
  expect(await reopenWith('#FFBFBF')).toEqual([100, 100])
  await tapButton('#00FF00')
  await tapButton('关闭')
  // The choice of green replaced the remembered pick. Hue 0 now gives x 0, and full HSL saturation
  // gives y 0.
  expect(await reopenWith('#FFBFBF')).toEqual([0, 0])
})

// Text that is no hex colour opens as white, an empty value as the most recent colour, and a short
// hex stays as written.
test.each([
  ['rgb(1, 2, 3)', '#FFFFFF'],
  ['#f80', '#f80'],
  ['', '#AA0000'],
])('opens value "%s" with the colour %s', async (value, expected) => {
  storage.set('color_picker_recent_colors', ['#AA0000'])
  const { getShownColor } = await openPicker({ value })
  expect(getShownColor()).toContain(expected)
})

test('stores the eight most recent colours, newest first and without duplicates', async () => {
  const previous = ['#1', '#2', '#3', '#4', '#5', '#6', '#7', '#FFB6C1']
  storage.set('color_picker_recent_colors', previous)
  // The lower case checks that duplicates are found regardless of case: the last entry moves to
  // the front instead of appearing twice.
  await openPicker({ value: '#ffb6c1' })
  await tapButton('关闭')
  expect(getRecentColors()).toEqual(['#FFB6C1', ...previous.slice(0, 7)])
  await tapButton('#FF0000')
  vi.advanceTimersByTime(1000)
  expect(getRecentColors()).toEqual(['#FF0000', '#FFB6C1', ...previous.slice(0, 6)])
})

test('FavoriteColorSelector emits a confirmed choice and forgets one that was not confirmed', async () => {
  const onConfirm = vi.fn()
  const favoriteColors = ['#111111', '#222222', '#333333']
  const { props } = mountComponent<Record<string, unknown>>(FavoriteColorSelector, {
    show: true,
    favoriteColors,
    onConfirm,
  })
  await nextTick()
  const findRows = () => [...document.querySelectorAll<HTMLElement>('[role=radio]')]
  await tapButton('确定')
  expect(onConfirm).not.toHaveBeenCalled()
  expect(overlays.toast?.title).toBe('请选择一个颜色')
  findRows()[2].click()
  await tapButton('确定')
  expect(onConfirm).toHaveBeenCalledExactlyOnceWith({ index: 2, color: '#333333' })

  // Reopening takes the row from `value`, so the second row is checked and not the third, which
  // was tapped before.
  Object.assign(props, { show: false, value: 1 })
  await nextTick()
  props.show = true
  await nextTick()
  expect(findRows().map((row) => row.ariaChecked)).toEqual(['false', 'true', 'false'])
})
