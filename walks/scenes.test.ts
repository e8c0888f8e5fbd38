import { expect, test } from 'vitest'
import { backend, look, takePhone } from './phone'

const TANK = '/pagesG/pet-detail/pet-detail?spaceId=4'
const MAIN_TANK = '1965028713094516737'

async function valueOf(property: string, token: string) {
  const path = `/app-api/iot/device/instance/${MAIN_TANK}/properties/latest`
  const { data } = await backend.call(path, { token })
  return data.find((one: { property: string }) => one.property === property).value
}

test('the light goes on in the mornings of a working week, the fan when the water is warm; then a holiday', async () => {
  const { accessToken } = await backend.signIn('13800000001')
  const is = (property: string) => valueOf(property, accessToken)
  await backend.control('device', { id: MAIN_TANK, properties: { light_on: false, fan_on: false } })

  const { page } = await takePhone({ signedInAs: '13800000001' })
  const sheet = (name: string) => page.getByRole('dialog', { name, exact: true })
  async function tap(name: string, within = page.getByRole('dialog').last()) {
    await look(page)
    await within.getByRole('button', { name, exact: true }).tap()
  }
  /** Fills a row of the task editor from its list. */
  async function choose(row: string, ...names: string[]) {
    await look(page)
    await sheet('添加任务')
      .getByRole('button', { name: new RegExp(`^${row}`) })
      .tap()
    for (const name of names) {
      await look(page)
      await page.getByRole('dialog').last().getByText(name, { exact: true }).tap()
    }
  }

  await page.goto(TANK)
  const card = page.getByRole('region', { name: '智能场景' })
  await tap('添加场景', card)
  await page.getByPlaceholder('请输入场景名称').fill('上班日')

  await tap('添加任务')
  await page.getByText('每天').tap()
  await sheet('设置触发时间').locator('.field').tap()
  const turn = async (column: string, ...keys: string[]) => {
    for (const key of keys) await page.getByRole('listbox', { name: column }).press(key)
  }
  await turn('时', 'Home', 'PageDown', 'ArrowDown', 'ArrowDown')
  await turn('分', 'Home', ...Array(6).fill('PageDown'))
  await tap('确定', sheet('选择时间'))
  await tap('周六', sheet('设置触发时间'))
  await tap('周日', sheet('设置触发时间'))
  await tap('确定', sheet('设置触发时间'))
  await choose('控制设备', '主缸管家')
  await choose('操作', '灯光配置 (6)', '开启照明')
  await tap('保存', sheet('添加任务'))
  await page.getByText('周一、周二、周三、周四、周五 07:30 · 触发主缸管家 开启照明').waitFor()

  await tap('添加任务')
  await tap('条件触发')
  await choose('监测设备', '主缸管家')
  await choose('监测参数', '水温')
  await choose('触发条件', '大于')
  await page.getByLabel('阈值').fill('28')
  await choose('控制设备', '主缸管家')
  await choose('操作', '风扇配置 (3)', '开启风扇')
  await tap('保存', sheet('添加任务'))
  await page.getByText('当主缸管家水温大于28℃时，让主缸管家开启风扇').waitFor()
  await tap('保存', sheet('自定义场景'))
  await tap('开启')
  await page.getByText('已打开').waitFor()

  await backend.control('clock', { at: '2027-01-03T07:30:00' })
  expect(await is('light_on')).toBe(false)
  await backend.control('clock', { at: '2027-01-04T07:30:00' })
  expect(await is('light_on')).toBe(true)
  await backend.control('device', { id: MAIN_TANK, properties: { temp: 29 } })
  expect(await is('fan_on')).toBe(true)

  await card.getByRole('switch', { name: '上班日' }).tap()
  await page.getByText('已关闭').waitFor()
  await backend.control('device', { id: MAIN_TANK, properties: { light_on: false } })
  await backend.control('clock', { at: '2027-01-05T07:30:00' })
  expect(await is('light_on')).toBe(false)
})

test('a scene to start from takes the device that it can only be, and asks once where there are several', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  await page.goto(TANK)
  const card = page.getByRole('region', { name: '智能场景' })
  async function tap(name: string | RegExp) {
    await look(page)
    await page.getByRole('dialog').last().getByRole('button', { name }).tap()
  }
  await card.getByRole('button', { name: /昼夜灯光/ }).tap()
  await page.getByText('每天 07:00 · 触发水草补光灯 日出模式').waitFor()
  await tap('保存')
  await tap('稍后')
  expect(await card.getByRole('switch', { name: '昼夜灯光' }).getAttribute('aria-checked')).toBe('false')

  await card.getByRole('button', { name: /水温守护/ }).tap()
  await tap('保存')
  await page.getByText('请为任务选择监测设备').waitFor()
  await tap(/监测设备/)
  await tap('主缸管家')
  await tap('保存')
  await page.getByText('当主缸管家水温小于22℃时，让主缸管家开启加热棒').waitFor()
})

test('a guest of the tank finds no scenes', async () => {
  const { page } = await takePhone({ signedInAs: '13800000003' })
  await page.goto(TANK)
  await page.getByRole('region', { name: '灯光控制' }).waitFor()
  expect(await page.getByRole('region', { name: '智能场景' }).count()).toBe(0)
})
