/*
 * Checks the text for a plan's repeat days, then drives four plan editors as a user would, by
 * tapping buttons by their labels. `openSheet` mounts an editor with a mock as its `confirm`
 * listener, and the tests compare what that mock receives. Choices and questions open as further
 * overlays above the sheet, so the overlay count tells when one has come or gone.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { h, type Component } from 'vue'
import { mountPage, tapButton, unmountAll } from '../../../../testing/mount'

import FeedingSchedule from './FeedingSchedule.vue'
import LightTimer from './LightTimer.vue'
import TdsWaterSettings from './TdsWaterSettings.vue'
import { getRepeatText, type WaterPlan } from './water-plan'
import WaterSchedule from './WaterSchedule.vue'

afterEach(unmountAll)

const createPlan = (changes: Partial<WaterPlan>): WaterPlan => ({
  time: '08:00',
  ratio: '1/2',
  repeatType: 'month',
  weekdays: [],
  monthdays: [],
  enabled: true,
  ...changes,
})
/**
 * Keeps a day of the month as well, to show that a weekly plan ignores it: without weekdays the
 * text is empty, not "每月5号".
 */
const createWeeklyPlan = (...weekdays: number[]) => createPlan({ repeatType: 'week', weekdays, monthdays: [5] })

test.each([
  [createWeeklyPlan(1, 3), '周一 周三'],
  [createWeeklyPlan(1, 2, 3, 4, 5, 6, 7), '每天'],
  [createWeeklyPlan(), ''],
  [createPlan({}), '未设置'],
  [createPlan({ monthdays: [1, 15] }), '每月1,15号'],
  [createPlan({ monthdays: [1, 2, 3, 4] }), '每月4天'],
])('formats the days of %o as "%s"', (plan, text) => expect(getRepeatText(plan)).toBe(text))

/** Renders an open sheet on a page. Returns the mock that handles its `confirm` event. */
async function openSheet(editor: Component, props: Record<string, unknown> = {}) {
  const confirm = vi.fn()
  mountPage({ render: () => h(editor, { visible: true, ...props, onConfirm: confirm }) })
  await waitForOverlays(1)
  return confirm
}
const countOverlays = () => document.querySelectorAll('.sheet, .dialog').length
/**
 * Waits for an exact count, so it serves for both opening and closing.
 */
const waitForOverlays = (count: number) => vi.waitFor(() => expect(countOverlays()).toBe(count))

test('begins with two feeding times, adds one, and deletes one after a question', async () => {
  const confirm = await openSheet(FeedingSchedule)
  await tapButton('添加定时喂食')
  await tapButton('确定')
  await waitForOverlays(1)
  document.querySelector<HTMLElement>('[aria-label=删除]')!.click()
  await waitForOverlays(2)
  expect(document.body.textContent).toContain('确定要删除 08:00 的喂食计划吗？')
  await tapButton('删除')
  await waitForOverlays(1)
  await tapButton('确定')
  // The sheet began with 08:00 and 18:00. The added 12:00 stays at the end, so the list isn't
  // sorted by time.
  expect(confirm).toHaveBeenCalledExactlyOnceWith([
    { time: '18:00', amount: 50, enabled: true },
    { time: '12:00', amount: 50, enabled: true },
  ])
})

test('turns one light timer off and adds another', async () => {
  const confirm = await openSheet(LightTimer, { timers: [{ time: '22:00', action: 'off', enabled: true }] })
  document.querySelector<HTMLElement>('.switch')!.click()
  await tapButton('添加定时开关')
  await tapButton('关灯')
  await tapButton('确定')
  // Both sheets have a "确定" button. The inner one must be gone before the next tap, which is meant
  // for the outer one.
  await waitForOverlays(1)
  await tapButton('确定')
  expect(confirm).toHaveBeenCalledExactlyOnceWith([
    { time: '22:00', action: 'off', enabled: false },
    { time: '08:00', action: 'off', enabled: true },
  ])
})

test('requires days of the selected repeat type for a water change', async () => {
  const confirm = await openSheet(WaterSchedule, { schedules: [createWeeklyPlan(1)] })
  await tapButton('重复周一')
  // Deselects Monday, the only weekday. The day of the month that the plan still holds doesn't
  // count, so the sheet asks for a date.
  await tapButton('一')
  await tapButton('确定')
  expect(document.body.textContent).toContain('请选择重复日期')
  await tapButton('日')
  await tapButton('二')
  await tapButton('确定')
  await waitForOverlays(1)
  await tapButton('确定')
  // Sunday was tapped before Tuesday, yet the days arrive in ascending order.
  expect(confirm).toHaveBeenCalledExactlyOnceWith([createWeeklyPlan(2, 7)])
})

test.each([
  [false, '', true],
  [true, '0', false],
  [true, '250', true],
])('with automatic changes %s and threshold "%s", accepts the settings: %s', async (enabled, tdsThreshold, isValid) => {
  const settings = { enabled, tdsThreshold, waterAmount: '1/3', maxTds: 300 }
  const confirm = await openSheet(TdsWaterSettings, { tdsSettings: settings })
  await tapButton('确定')
  // An empty threshold is accepted while automatic changes are off; a threshold of 0 is refused
  // while they are on.
  expect(confirm.mock.calls).toEqual(isValid ? [[settings]] : [])
})
