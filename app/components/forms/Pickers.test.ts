/*
 * Drives the time, date, weight and plain scroll pickers with keys, simulated drags and button
 * taps. The clock stands at 2024-05-20 09:05, which the pickers show when they get no value.
 * Helpers address wheels by their order in the document and read the selected rows, and tests let
 * fake time pass because wheels need time to settle and some pickers emit only after their sheet
 * has closed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { mountComponent } from '../../testing/mount'
import CustomDatePicker from './CustomDatePicker.vue'
import CustomTimePicker from './CustomTimePicker.vue'
import CustomWeightPicker from './CustomWeightPicker.vue'
import ScrollPicker from './ScrollPicker.vue'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2024, 4, 20, 9, 5) }))
afterEach(() => void vi.useRealTimers())

const wheels = () => [...document.querySelectorAll<HTMLElement>('[role=listbox]')]
/** Returns the selected row of each wheel. */
const getSelectedRows = () => wheels().map((wheel) => wheel.querySelector('[aria-selected=true]')?.textContent?.trim())
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

async function tap(name: string) {
  const buttons = [...document.querySelectorAll('button')]
  buttons.find((button) => (button.ariaLabel ?? button.textContent) === name)!.click()
  await nextTick()
}
async function press(wheel: number, ...keys: string[]) {
  for (const key of keys) wheels()[wheel].dispatchEvent(new KeyboardEvent('keydown', { key }))
  await pass(1000)
}
/**
 * Drags a wheel by a number of rows within 50 ms, and lets it go after `wait` ms. Then sends a click, as some browsers
 * do.
 */
async function drag(wheel: number, rows: number, wait: number) {
  const element = wheels()[wheel]
  const pressed = element.querySelector('[aria-selected=true]')!
  // Capturing fails for a pointer that the browser doesn't know, so the wheel gets an empty method
  // of its own.
  element.setPointerCapture = () => {}
  // One row is a fifth of the wheel's height. A positive number of rows moves the pointer up,
  // towards later rows.
  const way = (-rows * element.clientHeight) / 5
  for (const [type, clientY, timeStamp] of [
    ['pointerdown', 0, 0],
    ['pointermove', way, 50],
    ['pointerup', way, 50 + wait],
    ['click', way, 51 + wait],
  ] as const) {
    const event = new PointerEvent(type, { clientY, bubbles: true })
    // `timeStamp` is read-only on events, so it is redefined on each one. This sets the speed of
    // the drag regardless of how fast the test runs.
    pressed.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }))
  }
  await pass(1000)
}

test('a wheel stops on a row, goes on turning after a flick, and stops at the end of its list', async () => {
  mountComponent(CustomTimePicker, { visible: true, value: '08:30' })
  await nextTick()
  // Resting for 100 ms before letting go means no flick: 2.2 rows from 08 end at 10. Without the
  // rest, the next drag of 2 rows runs on beyond 14.
  await drag(0, 2.2, 100)
  expect(getSelectedRows()).toEqual(['10时', '30分'])
  await drag(0, 2, 0)
  expect(Number.parseInt(getSelectedRows()[0]!)).toBeGreaterThan(14)
  await drag(0, 60, 0)
  expect(getSelectedRows()).toEqual(['23时', '30分'])
})

// An hour with a single digit is not understood and becomes 00, while its minutes are kept.
// Seconds are ignored, and an empty value gives the current time.
test.each([
  ['08:30', ['08时', '30分']],
  ['8:30', ['00时', '30分']],
  ['23:59:00', ['23时', '59分']],
  ['', ['09时', '05分']],
])('shows the time "%s" as %o', async (value, rows) => {
  const listener = vi.fn()
  mountComponent(CustomTimePicker, { visible: true, value, onConfirm: listener, onClose: () => listener('close') })
  await nextTick()
  expect(getSelectedRows()).toEqual(rows)
  await tap('确定')
  expect(listener.mock.calls).toEqual([
    [
      rows
        .map(Number.parseFloat)
        .map((n) => `${n}`.padStart(2, '0'))
        .join(':'),
    ],
    ['close'],
  ])
})

// A day that doesn't exist becomes the last one of its month, and dates outside `start` or `end`
// move to that limit. 2019-08-10 only changes its year, because 2020-08-10 is already after the
// start.
test.each([
  ['2024-02-30', {}, ['2024年', '02月', '29日']],
  ['2019-03-10', { start: '2020-06-15' }, ['2020年', '06月', '15日']],
  ['2019-08-10', { start: '2020-06-15' }, ['2020年', '08月', '10日']],
  ['', {}, ['2024年', '05月', '20日']],
  ['2030-12-31', { end: '2024-05-20' }, ['2024年', '05月', '20日']],
  ['2024-02-29', { monthOnly: true }, ['2024年', '02月']],
])('shows the date "%s" with the props %o as %o', async (value, range, rows) => {
  const { instance } = mountComponent(CustomDatePicker, { value, ...range })
  instance.show()
  await nextTick()
  expect(getSelectedRows()).toEqual(rows)
})

test('changes the day in a shorter month, and emits the date after the sheet has closed', async () => {
  const listener = vi.fn()
  const { instance } = mountComponent(CustomDatePicker, { value: '2023-03-31', onConfirm: listener, onInput: listener })
  instance.show()
  await nextTick()
  // Going from March to February 2023 leaves 28 days, so the selected 31 has to become 28.
  await press(1, 'ArrowUp')
  expect(getSelectedRows()).toEqual(['2023年', '02月', '28日'])
  await tap('确定')
  // Nothing may be emitted 290 ms after the tap; at 310 ms both listeners have the date.
  await pass(290)
  expect(listener).not.toHaveBeenCalled()
  await pass(20)
  expect(listener.mock.calls).toEqual([['2023-02-28'], ['2023-02-28']])
})

test('emits a chosen date before the sheet opens again', async () => {
  const listener = vi.fn()
  const { instance } = mountComponent(CustomDatePicker, {
    value: '2024-03-05',
    onConfirm: listener,
    onCancel: listener,
  })
  instance.show()
  await nextTick()
  await tap('确定')
  // Opening the sheet again must not lose the date that is still waiting: it is emitted
  // immediately, and only once, as the later calls show.
  instance.show()
  expect(listener.mock.calls).toEqual([['2024-03-05']])
  await nextTick()
  await tap('取消')
  await pass(400)
  expect(listener.mock.calls).toEqual([['2024-03-05'], []])
})

// Weights are rounded to one decimal, so 12.96 carries over to 13.0. 200 is the maximum, and text
// that is no number shows 0.0 but emits 0.1.
test.each([
  [4.25, ['4', '3'], 4.3],
  ['12.96', ['13', '0'], 13],
  [250, ['200', '0'], 200],
  ['猫', ['0', '0'], 0.1],
])('shows the weight %s as %o and emits %d', async (value, rows, weight) => {
  const onConfirm = vi.fn()
  const { instance } = mountComponent(CustomWeightPicker, { value, onConfirm })
  instance.show()
  await nextTick()
  expect(getSelectedRows()).toEqual(rows)
  await tap('确定')
  await pass(310)
  expect(onConfirm).toHaveBeenCalledWith(weight)
})

test('ScrollPicker selects an existing option, also when the list changes, and confirms only once', async () => {
  const onConfirm = vi.fn()
  const { props } = mountComponent(ScrollPicker, {
    visible: true,
    options: [10, 20, 30],
    value: [9],
    unit: 'g',
    onConfirm,
  })
  await nextTick()
  // `value` holds an index for the wheel, not an option. 9 is beyond the list and becomes the last
  // index, 2; after the list shrinks, the last index is 1.
  expect(getSelectedRows()).toEqual(['30g'])
  props.options = [10, 20]
  await nextTick()
  expect(getSelectedRows()).toEqual(['20g'])
  await tap('确定')
  // The second tap follows at once and is ignored. After 300 ms, with `visible` still true,
  // confirming works again.
  await tap('确定')
  expect(onConfirm.mock.calls).toEqual([[{ index: 1, value: 20 }]])
  await pass(300)
  await tap('确定')
  expect(onConfirm).toHaveBeenCalledTimes(2)

  // Without options there is no wheel, but confirming still emits, with index -1 and no value.
  props.options = []
  await pass(300)
  expect(wheels()).toEqual([])
  await tap('确定')
  expect(onConfirm).toHaveBeenLastCalledWith({ index: -1, value: undefined })
})
