/*
 * Tests two sliders with simulated pointer events on a track of known size and position, so that
 * each `clientX` stands for a value that can be calculated. `touch` sends an event and waits for
 * the render, `thumb` measures where the thumb really is, and the two listeners separate values
 * emitted during a drag from the one at its end.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { mountComponent } from '../../testing/mount'
import CustomSlider from './CustomSlider.vue'
import SmoothSlider from './SmoothSlider.vue'

beforeEach(() => {
  // Browsers can't capture the pointer of a simulated event.
  vi.spyOn(Element.prototype, 'setPointerCapture').mockImplementation(() => {})
})

/** Mounts a slider whose track is 300 px long and begins 20 px from the left. */
function open(component: typeof CustomSlider | typeof SmoothSlider, sliderProps: Record<string, unknown> = {}) {
  const onInput = vi.fn()
  const onChange = vi.fn()
  const { host, props } = mountComponent<Record<string, unknown>>(component, {
    value: 30,
    onInput,
    onChange,
    ...sliderProps,
  })
  // A touch at x is worth (x - 20) / 300 of the track, so 170 gives 150 / 300, which is 50.
  host.style.cssText = 'position: absolute; left: 20px; width: 300px'
  const touch = async (type: string, clientX = 0, more: PointerEventInit = {}) => {
    host.querySelector('.slider')!.dispatchEvent(new PointerEvent(type, { clientX, bubbles: true, ...more }))
    await nextTick()
  }
  const thumb = () => {
    const { left, width } = host.querySelector('.thumb')!.getBoundingClientRect()
    return Math.round(left + width / 2 - 20)
  }
  return { host, props, touch, thumb, onInput, onChange }
}

test('the thumb moves to a touch, and ignores changes of `value` while the user drags it', async () => {
  const { props, touch, thumb, onInput, onChange } = open(CustomSlider)
  // A move without a press before it must emit nothing.
  await touch('pointermove', 200)
  await touch('pointerdown', 170)
  await touch('pointermove', 10)
  await touch('pointermove', 400)
  await touch('pointermove', 97.6)
  // 10 and 400 lie beyond the ends of the track and give 0 and 100; 97.6 gives 77.6 / 300, rounded
  // to 26.
  expect(onInput.mock.calls).toEqual([[50], [0], [100], [26]])
  props.value = 80
  await nextTick()
  // 26 % of 300 px is 78 px, so the new value of 80 has not moved the thumb. After the drag, 40
  // moves it to 120 px.
  expect(thumb()).toBe(78)
  expect(onChange).not.toHaveBeenCalled()
  await touch('pointerup')
  expect(onChange.mock.calls).toEqual([[{ detail: { value: 26 } }]])
  props.value = 40
  await nextTick()
  expect(thumb()).toBe(120)
})

test('a disabled slider ignores touches, but ends a drag that began before', async () => {
  const { props, touch, onInput, onChange } = open(CustomSlider, { disabled: true })
  await touch('pointerdown', 170)
  await touch('pointerup')
  expect(onChange).not.toHaveBeenCalled()
  props.disabled = false
  await nextTick()
  await touch('pointerdown', 170)
  props.disabled = true
  await nextTick()
  // Once disabled, the slider ignores this move, but the cancel still emits the last value, 50, so
  // the parent learns that the drag is over.
  await touch('pointermove', 200)
  await touch('pointercancel')
  expect(onInput.mock.calls).toEqual([[50]])
  expect(onChange.mock.calls).toEqual([[{ detail: { value: 50 } }]])
})

test('a finger that moves up or down does not move the thumb, but a tap and a sideways movement do', async () => {
  const { touch, onInput, onChange } = open(CustomSlider)
  const finger = (type: string, clientX: number, clientY: number) =>
    touch(type, clientX, { clientY, pointerType: 'touch' })
  await finger('pointerdown', 170, 50)
  // 2 px sideways and 10 px up make this a vertical movement. That decision holds until the finger
  // is lifted, so the 30 px to the side afterwards change nothing.
  await finger('pointermove', 172, 40)
  await finger('pointermove', 200, 10)
  await finger('pointerup', 200, 10)
  await finger('pointerdown', 170, 50)
  await finger('pointercancel', 0, 0)
  expect([onInput.mock.calls, onChange.mock.calls]).toEqual([[], []])

  await finger('pointerdown', 170, 50)
  // Lifting the finger 1 px away still counts as a tap, and only then is 50 emitted.
  await finger('pointerup', 171, 52)
  await finger('pointerdown', 170, 50)
  await finger('pointermove', 230, 52)
  // The movement was sideways from the start, so ending 38 px lower does not undo the 70.
  await finger('pointerup', 230, 90)
  expect(onInput.mock.calls).toEqual([[50], [70]])
  expect(onChange.mock.calls).toEqual([[{ detail: { value: 50 } }], [{ detail: { value: 70 } }]])
})

test('keys move the thumb', async () => {
  const { host, onInput, onChange } = open(CustomSlider)
  const input = host.querySelector('input')!
  input.value = '31'
  input.dispatchEvent(new Event('input'))
  input.dispatchEvent(new Event('change'))
  expect(onInput.mock.calls).toEqual([[31]])
  expect(onChange.mock.calls).toEqual([[{ detail: { value: 31 } }]])
})

test('SmoothSlider emits whole numbers during a drag and the exact one at the end, and accepts changes of `value` meanwhile', async () => {
  const { host, props, touch, onInput, onChange } = open(SmoothSlider, { label: '亮度', unit: '%' })
  await touch('pointerdown', 97.7)
  expect(onInput.mock.calls).toEqual([[26]])
  expect(host.textContent).toBe('亮度26%')
  await touch('pointerup')
  // 77.7 / 300 is 25.9, which the drag above reported as 26. This slider emits `{ value }`
  // directly, without the `detail` around it.
  expect(onChange.mock.calls[0][0].value).toBeCloseTo(25.9, 5)
  await touch('pointerdown', 170)
  // Unlike CustomSlider, this one takes the new value although the finger is still down, and
  // limits it to 100.
  props.value = 120
  await nextTick()
  expect(host.textContent).toBe('亮度100%')
  props.formatter = (value: number) => `${value} 档`
  await nextTick()
  expect(host.textContent).toBe('亮度100 档')
})
