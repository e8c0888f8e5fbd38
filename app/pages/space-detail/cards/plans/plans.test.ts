import { afterEach, expect, test, vi } from 'vitest'
import { h, type Component } from 'vue'
import { mountPage, tapButton, unmountAll } from '../../../../testing/mount'

import FeedingSchedule from './FeedingSchedule.vue'
import LightTimer from './LightTimer.vue'
import TdsWaterSettings from './TdsWaterSettings.vue'
import { getRepeatText, type WaterPlan } from './water-plan'
import WaterSchedule from './WaterSchedule.vue'

afterEach(unmountAll)

const plan = (changes: Partial<WaterPlan>): WaterPlan => ({
  time: '08:00',
  ratio: '1/2',
  repeatType: 'month',
  weekdays: [],
  monthdays: [],
  enabled: true,
  ...changes,
})
const week = (...weekdays: number[]) => plan({ repeatType: 'week', weekdays, monthdays: [5] })

test.each([
  [week(1, 3), '周一 周三'],
  [week(1, 2, 3, 4, 5, 6, 7), '每天'],
  [week(), ''],
  [plan({}), '未设置'],
  [plan({ monthdays: [1, 15] }), '每月1,15号'],
  [plan({ monthdays: [1, 2, 3, 4] }), '每月4天'],
])('%o reads "%s"', (given, text) => expect(getRepeatText(given)).toBe(text))

/** An editor on a page; what it hands back goes to `confirm`. */
async function open(editor: Component, props: Record<string, unknown> = {}) {
  const confirm = vi.fn()
  mountPage({ render: () => h(editor, { visible: true, ...props, onConfirm: confirm }) })
  await settled(1)
  return confirm
}
const sheets = () => document.querySelectorAll('.sheet, .dialog').length
const settled = (count: number) => vi.waitFor(() => expect(sheets()).toBe(count))

test('a feeder begins with two plans; one is added, one goes after a question', async () => {
  const confirm = await open(FeedingSchedule)
  await tapButton('添加定时喂食')
  await tapButton('确定')
  await settled(1)
  document.querySelector<HTMLElement>('[aria-label=删除]')!.click()
  await settled(2)
  expect(document.body.textContent).toContain('确定要删除 08:00 的喂食计划吗？')
  await tapButton('删除')
  await settled(1)
  await tapButton('确定')
  expect(confirm).toHaveBeenCalledExactlyOnceWith([
    { time: '18:00', amount: 50, enabled: true },
    { time: '12:00', amount: 50, enabled: true },
  ])
})

test('a timer is switched off and another added', async () => {
  const confirm = await open(LightTimer, { timers: [{ time: '22:00', action: 'off', enabled: true }] })
  document.querySelector<HTMLElement>('.switch')!.click()
  await tapButton('添加定时开关')
  await tapButton('关灯')
  await tapButton('确定')
  await settled(1)
  await tapButton('确定')
  expect(confirm).toHaveBeenCalledExactlyOnceWith([
    { time: '22:00', action: 'off', enabled: false },
    { time: '08:00', action: 'off', enabled: true },
  ])
})

test('a water change needs its days, each kind of repetition its own', async () => {
  const confirm = await open(WaterSchedule, { schedules: [week(1)] })
  await tapButton('重复周一')
  await tapButton('一')
  await tapButton('确定')
  expect(document.body.textContent).toContain('请选择重复日期')
  await tapButton('日')
  await tapButton('二')
  await tapButton('确定')
  await settled(1)
  await tapButton('确定')
  expect(confirm).toHaveBeenCalledExactlyOnceWith([week(2, 7)])
})

test.each([
  [false, '', true],
  [true, '0', false],
  [true, '250', true],
])('automatic changes %s from "%s" ppm on: taken %s', async (enabled, tdsThreshold, isTaken) => {
  const settings = { enabled, tdsThreshold, waterAmount: '1/3', maxTds: 300 }
  const confirm = await open(TdsWaterSettings, { tdsSettings: settings })
  await tapButton('确定')
  expect(confirm.mock.calls).toEqual(isTaken ? [[settings]] : [])
})
