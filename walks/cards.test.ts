import { expect, test, vi } from 'vitest'
import { backend, deviceOrders, look, takePhone } from './phone'

const TANK = '/pagesG/pet-detail/pet-detail?spaceId=4'
const MAIN_TANK = '1965028713094516737'

test('a morning at the tank: the fish are fed, the fan turns faster, the water is changed, the alarm comes earlier', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  await page.goto(TANK)
  const card = (name: string) => page.getByRole('region', { name })
  async function confirm() {
    await look(page)
    await page.getByRole('dialog').last().getByRole('button', { name: '确定' }).tap()
  }
  const told = (text: string) => page.getByText(text, { exact: true }).waitFor()

  await card('喂食控制').getByRole('button', { name: '增加' }).tap()
  await card('喂食控制').getByRole('button', { name: '增加' }).tap()
  await card('喂食控制').getByRole('button', { name: '立即喂食' }).tap()
  await confirm()
  await told('喂食成功 3 份')

  // The feeder has stopped the pump, and the app lets the fish eat.
  const pump = card('水泵控制').getByRole('switch')
  await vi.waitFor(async () => expect(await pump.getAttribute('aria-checked')).toBe('false'), 10_000)
  await pump.tap()
  await told('喂食保护中，5分钟后可开启水泵')

  // Scrolled there in no time, the fan may lie where the pump was tapped.
  await look(page)
  await card('风扇控制').getByRole('switch').tap()
  await told('风扇已打开')
  await card('风扇控制').getByRole('button', { name: '2档' }).tap()
  await told('风扇已设置为2档')

  await card('换水控制').getByRole('button', { name: '自动换水' }).tap()
  await confirm()
  await card('换水控制').getByRole('button', { name: '结束流程' }).tap()
  await confirm()
  await told('已结束当前流程')
  await card('换水控制').getByRole('button', { name: '自动换水' }).waitFor()

  await card('开关控制').getByRole('switch', { name: '加热棒' }).tap()
  await told('加热棒已关闭')

  await card('设备设置').getByRole('button', { name: '阈值设置' }).tap()
  await page.getByRole('button', { name: '温度过高阈值' }).tap()
  await page.getByRole('listbox').press('ArrowUp')
  await confirm()
  await page.getByRole('listbox').waitFor({ state: 'detached' })
  await confirm()
  await told('1个阈值设置成功')

  expect(await deviceOrders()).toEqual([
    ['6737', 'execute_feeding', { times: 3 }],
    ['6737', 'fan_on', true],
    ['6737', 'fan_gear', 2],
    ['6737', 'start_water_change', {}],
    ['6737', 'interrupt_water_proc', {}],
    ['6737', 'heater_on', false],
    ['6737', 'high_temp_threshold', 27.5],
  ])
})

test('a card follows whoever else works the same device, and shows what a product can do and no more', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  await page.goto(TANK)
  const fan = page.getByRole('region', { name: '风扇控制' })
  await fan.getByRole('button', { name: '2档', pressed: true }).waitFor()
  await backend.control('device', { id: MAIN_TANK, properties: { fan_gear: 3 } })
  await fan.getByRole('button', { name: '3档', pressed: true }).waitFor()

  // A lamp that also tells how warm it is.
  await page.goto('/pagesG/pet-detail/pet-detail?spaceId=3')
  await page.getByRole('region', { name: '功能控制' }).waitFor()
  const titles = await page.locator('section.card h2').allTextContents()
  expect(titles).toEqual(['智能场景', '灯光控制', '功能控制', '设备设置'])
})

test('owner and guest both hear of a leak that was raised while nobody looked, and feed the fish once', async () => {
  await backend.control('reset', {})
  await backend.control('device', { id: MAIN_TANK, event: 'water_leak' })
  const [owner, guest] = [
    await takePhone({ signedInAs: '13800000001' }),
    await takePhone({ signedInAs: '13800000003' }),
  ]
  for (const { page } of [owner, guest]) {
    await page.goto(TANK)
    await page.getByRole('article').filter({ hasText: '[主缸管家] 漏水告警' }).tap()
    await page.getByRole('region', { name: '喂食控制' }).getByRole('button', { name: '立即喂食' }).tap()
    await page.getByText('确定要用“主缸管家”喂食 1 份吗？', { exact: true }).waitFor()
  }
  await owner.page.getByRole('dialog').last().getByRole('button', { name: '确定' }).tap()
  await guest.page.getByText('刚刚喂过了，确定要用“主缸管家”喂食 1 份吗？').waitFor()
})
