/*
 * Tests the scenes of a tank: one built by hand, two made from templates, and none for a recipient
 * of the shared tank. In the first test, the scene is built in the browser, while test routes of
 * the backend set the clock and the values of the device. Its effect is then read from the device,
 * without waiting for a real morning. The scene has to be saved and turned on before the clock or
 * the temperature changes.
 */
import { expect, test } from 'vitest'
import { backend, waitToAvoidDoubleTap, createPhone } from './phone'

const TANK = '/pagesG/pet-detail/pet-detail?spaceId=4'
const MAIN_TANK = '1965028713094516737'

/**
 * Asks for the latest values with the owner's token and picks one. If the property is missing,
 * reading `value` throws, so the test stops instead of comparing `undefined`.
 */
async function readProperty(property: string, token: string) {
  const path = `/app-api/iot/device/instance/${MAIN_TANK}/properties/latest`
  const { data } = await backend.call(path, { token })
  return data.find((item: { property: string }) => item.property === property).value
}

test('an owner creates a scene with a light on weekday mornings and a fan for warm water, and then turns it off', async () => {
  const { accessToken } = await backend.signIn('13800000001')
  const readTankProperty = (property: string) => readProperty(property, accessToken)
  // Starts with both switched off, so that a later `true` can only come from a change during the
  // test.
  await backend.callTestRoute('device', { id: MAIN_TANK, properties: { light_on: false, fan_on: false } })

  const { page } = await createPhone({ signedInAs: '13800000001' })
  const findSheet = (name: string) => page.getByRole('dialog', { name, exact: true })
  // Sheets can lie on top of each other. Unless told otherwise, this searches the last dialog,
  // which is looked up at the time of the tap.
  async function tapButton(name: string, container = page.getByRole('dialog').last()) {
    await waitToAvoidDoubleTap(page)
    await container.getByRole('button', { name, exact: true }).tap()
  }
  /** Chooses entries in the list that belongs to a row of the task editor. */
  async function chooseInList(rowName: string, ...names: string[]) {
    await waitToAvoidDoubleTap(page)
    await findSheet('添加任务')
      .getByRole('button', { name: new RegExp(`^${rowName}`) })
      .tap()
    // Each name is searched in the dialog that is last at that moment. This also works for lists
    // with two levels, such as '灯光配置 (6)' and then '开启照明'.
    for (const name of names) {
      await waitToAvoidDoubleTap(page)
      await page.getByRole('dialog').last().getByText(name, { exact: true }).tap()
    }
  }

  await page.goto(TANK)
  const card = page.getByRole('region', { name: '智能场景' })
  await tapButton('添加场景', card)
  await page.getByPlaceholder('请输入场景名称').fill('上班日')

  await tapButton('添加任务')
  await page.getByText('每天').tap()
  await findSheet('设置触发时间').locator('.field').tap()
  const pressKeys = async (column: string, ...keys: string[]) => {
    for (const key of keys) await page.getByRole('listbox', { name: column }).press(key)
  }
  // PageDown moves by 5 entries: 0 + 5 + 1 + 1 gives 7 hours, and 6 times 5 gives 30 minutes.
  await pressKeys('时', 'Home', 'PageDown', 'ArrowDown', 'ArrowDown')
  await pressKeys('分', 'Home', ...Array(6).fill('PageDown'))
  await tapButton('确定', findSheet('选择时间'))
  // The task starts with every day selected, so these taps remove the weekend and leave Monday to
  // Friday.
  await tapButton('周六', findSheet('设置触发时间'))
  await tapButton('周日', findSheet('设置触发时间'))
  await tapButton('确定', findSheet('设置触发时间'))
  await chooseInList('控制设备', '主缸管家')
  await chooseInList('操作', '灯光配置 (6)', '开启照明')
  await tapButton('保存', findSheet('添加任务'))
  await page.getByText('周一、周二、周三、周四、周五 07:30 · 触发主缸管家 开启照明').waitFor()

  await tapButton('添加任务')
  await tapButton('条件触发')
  await chooseInList('监测设备', '主缸管家')
  await chooseInList('监测参数', '水温')
  await chooseInList('触发条件', '大于')
  await page.getByLabel('阈值').fill('28')
  await chooseInList('控制设备', '主缸管家')
  await chooseInList('操作', '风扇配置 (3)', '开启风扇')
  await tapButton('保存', findSheet('添加任务'))
  await page.getByText('当主缸管家水温大于28℃时，让主缸管家开启风扇').waitFor()
  await tapButton('保存', findSheet('自定义场景'))
  await tapButton('开启')
  await page.getByText('已打开').waitFor()

  // This day is a Sunday, so the light must stay off at 07:30. The next day is a Monday, when the
  // scene must turn it on.
  await backend.callTestRoute('clock', { at: '2027-01-03T07:30:00' })
  expect(await readTankProperty('light_on')).toBe(false)
  await backend.callTestRoute('clock', { at: '2027-01-04T07:30:00' })
  expect(await readTankProperty('light_on')).toBe(true)
  // 29 is above the threshold of 28, so the second task must start the fan.
  await backend.callTestRoute('device', { id: MAIN_TANK, properties: { temp: 29 } })
  expect(await readTankProperty('fan_on')).toBe(true)

  await card.getByRole('switch', { name: '上班日' }).tap()
  await page.getByText('已关闭').waitFor()
  // The light is still on from Monday. It is turned off first, because otherwise the last check
  // could not show whether the disabled scene ran on Tuesday.
  await backend.callTestRoute('device', { id: MAIN_TANK, properties: { light_on: false } })
  await backend.callTestRoute('clock', { at: '2027-01-05T07:30:00' })
  expect(await readTankProperty('light_on')).toBe(false)
})

test('an owner uses scene templates, and must choose a device only if several devices are possible', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto(TANK)
  const card = page.getByRole('region', { name: '智能场景' })
  async function tapButton(name: string | RegExp) {
    await waitToAvoidDoubleTap(page)
    await page.getByRole('dialog').last().getByRole('button', { name }).tap()
  }
  await card.getByRole('button', { name: /昼夜灯光/ }).tap()
  // Only one device suits this template, so the task already names it without a choice.
  await page.getByText('每天 07:00 · 触发水草补光灯 日出模式').waitFor()
  await tapButton('保存')
  // Saving leads to the question whether to turn the scene on. 稍后 leaves it off, as the switch
  // must show.
  await tapButton('稍后')
  expect(await card.getByRole('switch', { name: '昼夜灯光' }).getAttribute('aria-checked')).toBe('false')

  await card.getByRole('button', { name: /水温守护/ }).tap()
  await tapButton('保存')
  // Several devices are possible here, so saving is refused at first. One choice is enough: the
  // final text names the same device for measuring and for heating.
  await page.getByText('请为任务选择监测设备').waitFor()
  await tapButton(/监测设备/)
  await tapButton('主缸管家')
  await tapButton('保存')
  await page.getByText('当主缸管家水温小于22℃时，让主缸管家开启加热棒').waitFor()
})

test('a recipient of a shared tank does not see its scenes', async () => {
  const { page } = await createPhone({ signedInAs: '13800000003' })
  await page.goto(TANK)
  // Waits for another part of the page first. A count of 0 would prove nothing while the page is
  // still loading.
  await page.getByRole('region', { name: '灯光控制' }).waitFor()
  expect(await page.getByRole('region', { name: '智能场景' }).count()).toBe(0)
})
