/*
 * Checks that text fields, sliders and preset buttons all lead to the same emitted colour object,
 * and that confirming and cancelling treat the stored history correctly. `openPicker` mounts the
 * picker with green and returns helpers that type into a labelled field or press at a fraction of
 * an element's size.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { storage } from '../../shell/storage'
import { mountComponent, tapButton, unmountAll } from '../../testing/mount'
import XColorPicker from './XColorPicker.vue'

afterEach(unmountAll)

async function openPicker(props: Record<string, unknown> = {}) {
  const change = vi.fn()
  const confirm = vi.fn()
  const { host } = mountComponent(XColorPicker, {
    modelValue: '#00FF00',
    ...props,
    onChange: change,
    onConfirm: confirm,
  })
  await nextTick()
  const type = async (label: string, text: string) => {
    // The field for hex has a label without text, so it is found under the name HEX.
    const field = [...host.querySelectorAll('label')].find((element) => (element.textContent || 'HEX') === label)!
    const input = field.querySelector('input')!
    input.value = text
    input.dispatchEvent(new Event('input'))
    await nextTick()
  }
  const pressAt = (selector: string, x: number, y: number) => {
    const target = host.querySelector<HTMLElement>(selector)!
    target.setPointerCapture = () => {}
    const { left, top, width, height } = target.getBoundingClientRect()
    const options = { clientX: left + x * width, clientY: top + y * height }
    for (const event of ['pointerdown', 'pointerup']) target.dispatchEvent(new PointerEvent(event, options))
    return nextTick()
  }
  return { change, confirm, host, type, pressAt }
}

test('emits a colour in all formats, whichever way it was chosen', async () => {
  const { change, type, pressAt } = await openPicker()
  const getLastColor = () => change.mock.lastCall?.[0]
  expect(getLastColor()).toBeUndefined()
  await type('HEX', '#0F')
  expect(getLastColor()).toBeUndefined()
  await type('HEX', '#0ff')
  expect(getLastColor()).toMatchObject({
    hex: '#00FFFF',
    hsv: { h: 180, s: 100, v: 100 },
    hsl: { h: 180, s: 100, l: 50 },
  })
  await tapButton('RGB')
  // An empty channel counts as 0, and 999 is limited to 255.
  await type('R', '')
  await type('G', '999')
  await type('B', '128')
  expect(getLastColor()).toMatchObject({ rgb: { r: 0, g: 255, b: 128 } })
  await tapButton('HSL')
  await type('H', '240')
  expect(getLastColor().hex).toBe('#0000FF')
  await pressAt('.panel', 1, 1)
  // Black has no hue of its own, so the 240 must be kept from before. Otherwise the sliders would
  // jump to red.
  expect(getLastColor()).toMatchObject({ hex: '#000000', hsv: { h: 240 } })
  await pressAt('.panel', 1, 0)
  await pressAt('.hue', 1 / 3, 0)
  expect(getLastColor().hex).toBe('#00FF00')
  const calls = change.mock.calls.length
  await pressAt('.alpha', 0.5, 0)
  // A change of opacity emits nothing by itself. It shows up as `alpha` 50 in the next colour.
  expect(change).toHaveBeenCalledTimes(calls)
  await tapButton('#FF8000')
  expect(getLastColor()).toMatchObject({ alpha: 50, rgba: 'rgba(255, 128, 0, 0.5)' })
})

test('stores a confirmed colour and restores the initial one after cancelling', async () => {
  const { change, confirm } = await openPicker()
  await tapButton('#FF8000')
  await tapButton('取消')
  // Cancelling has put green back without another `change`. Confirming it twice must leave one
  // entry in the history.
  await tapButton('确定')
  await tapButton('确定')
  expect(confirm.mock.lastCall![0].hex).toBe('#00FF00')
  expect(change).toHaveBeenCalledOnce()
  expect(storage.get('colorPickerHistory')).toEqual(['#00FF00'])
  await tapButton('清除')
  expect(storage.get('colorPickerHistory')).toBeFalsy()
})
