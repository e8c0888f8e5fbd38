import { afterEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { storage } from '../../shell/storage'
import { mountComponent, tap, unmountAll } from '../../testing/mount'
import XColorPicker from './XColorPicker.vue'

afterEach(unmountAll)

async function open(props: Record<string, unknown> = {}) {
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
    const field = [...host.querySelectorAll('label')].find((one) => (one.textContent || 'HEX') === label)!
    const input = field.querySelector('input')!
    input.value = text
    input.dispatchEvent(new Event('input'))
    await nextTick()
  }
  const press = (area: string, x: number, y: number) => {
    const target = host.querySelector<HTMLElement>(area)!
    target.setPointerCapture = () => {}
    const { left, top, width, height } = target.getBoundingClientRect()
    const at = { clientX: left + x * width, clientY: top + y * height }
    for (const event of ['pointerdown', 'pointerup']) target.dispatchEvent(new PointerEvent(event, at))
    return nextTick()
  }
  return { change, confirm, host, type, press }
}

test('every way to a colour tells it in all its forms', async () => {
  const { change, type, press } = await open()
  const told = () => change.mock.lastCall?.[0]
  expect(told()).toBeUndefined()
  await type('HEX', '#0F')
  expect(told()).toBeUndefined()
  await type('HEX', '#0ff')
  expect(told()).toMatchObject({ hex: '#00FFFF', hsv: { h: 180, s: 100, v: 100 }, hsl: { h: 180, s: 100, l: 50 } })
  await tap('RGB')
  await type('R', '')
  await type('G', '999')
  await type('B', '128')
  expect(told()).toMatchObject({ rgb: { r: 0, g: 255, b: 128 } })
  await tap('HSL')
  await type('H', '240')
  expect(told().hex).toBe('#0000FF')
  await press('.panel', 1, 1)
  expect(told()).toMatchObject({ hex: '#000000', hsv: { h: 240 } })
  await press('.panel', 1, 0)
  await press('.hue', 1 / 3, 0)
  expect(told().hex).toBe('#00FF00')
  const calls = change.mock.calls.length
  await press('.alpha', 0.5, 0)
  expect(change).toHaveBeenCalledTimes(calls)
  await tap('#FF8000')
  expect(told()).toMatchObject({ alpha: 50, rgba: 'rgba(255, 128, 0, 0.5)' })
})

test('confirmed colours are kept, cancelled ones go back', async () => {
  const { change, confirm } = await open()
  await tap('#FF8000')
  await tap('取消')
  await tap('确定')
  await tap('确定')
  expect(confirm.mock.lastCall![0].hex).toBe('#00FF00')
  expect(change).toHaveBeenCalledOnce()
  expect(storage.get('colorPickerHistory')).toEqual(['#00FF00'])
  await tap('清除')
  expect(storage.get('colorPickerHistory')).toBeFalsy()
})
