import { expect, test, vi } from 'vitest'
import { backend, getCommandsSentToDevices, waitToAvoidDoubleTap, createPhone } from './phone'

const TANK = '/pagesG/pet-detail/pet-detail?spaceId=4'
const MAIN_TANK = '1965028713094516737'

test('an owner feeds the fish, changes fan speed, water and heater, and sets a limit for the temperature alarm', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto(TANK)
  const findCard = (name: string) => page.getByRole('region', { name })
  async function confirm() {
    await waitToAvoidDoubleTap(page)
    await page.getByRole('dialog').last().getByRole('button', { name: '确定' }).tap()
  }
  const waitForText = (text: string) => page.getByText(text, { exact: true }).waitFor()

  await findCard('喂食控制').getByRole('button', { name: '增加' }).tap()
  await findCard('喂食控制').getByRole('button', { name: '增加' }).tap()
  await findCard('喂食控制').getByRole('button', { name: '立即喂食' }).tap()
  await confirm()
  await waitForText('喂食成功 3 份')

  // The feeder has stopped the pump. The app doesn't let the user start it again while the fish are eating.
  const pump = findCard('水泵控制').getByRole('switch')
  await vi.waitFor(async () => expect(await pump.getAttribute('aria-checked')).toBe('false'), 10_000)
  await pump.tap()
  await waitForText('喂食保护中，5分钟后可开启水泵')

  // The test scrolls at once, so that the fan may now be where the pump was. The app could take that for a double tap.
  await waitToAvoidDoubleTap(page)
  await findCard('风扇控制').getByRole('switch').tap()
  await waitForText('风扇已打开')
  await findCard('风扇控制').getByRole('button', { name: '2档' }).tap()
  await waitForText('风扇已设置为2档')

  await findCard('换水控制').getByRole('button', { name: '自动换水' }).tap()
  await confirm()
  await findCard('换水控制').getByRole('button', { name: '结束流程' }).tap()
  await confirm()
  await waitForText('已结束当前流程')
  await findCard('换水控制').getByRole('button', { name: '自动换水' }).waitFor()

  await findCard('开关控制').getByRole('switch', { name: '加热棒' }).tap()
  await waitForText('加热棒已关闭')

  await findCard('设备设置').getByRole('button', { name: '阈值设置' }).tap()
  await page.getByRole('button', { name: '温度过高阈值' }).tap()
  await page.getByRole('listbox').press('ArrowUp')
  await confirm()
  await page.getByRole('listbox').waitFor({ state: 'detached' })
  await confirm()
  await waitForText('1个阈值设置成功')

  expect(await getCommandsSentToDevices()).toEqual([
    ['6737', 'execute_feeding', { times: 3 }],
    ['6737', 'fan_on', true],
    ['6737', 'fan_gear', 2],
    ['6737', 'start_water_change', {}],
    ['6737', 'interrupt_water_proc', {}],
    ['6737', 'heater_on', false],
    ['6737', 'high_temp_threshold', 27.5],
  ])
})

test('a user sees what others change on the same device, and only the cards for what their products can do', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto(TANK)
  const fan = page.getByRole('region', { name: '风扇控制' })
  await fan.getByRole('button', { name: '2档', pressed: true }).waitFor()
  await backend.callTestRoute('device', { id: MAIN_TANK, properties: { fan_gear: 3 } })
  await fan.getByRole('button', { name: '3档', pressed: true }).waitFor()

  // The device of this space is a lamp that also measures temperature.
  await page.goto('/pagesG/pet-detail/pet-detail?spaceId=3')
  await page.getByRole('region', { name: '功能控制' }).waitFor()
  const titles = await page.locator('section.card h2').allTextContents()
  expect(titles).toEqual(['智能场景', '灯光控制', '功能控制', '设备设置'])
})

test('owner and guest both see an earlier leak alarm, and a warning if the other one has just fed the fish', async () => {
  await backend.callTestRoute('reset', {})
  await backend.callTestRoute('device', { id: MAIN_TANK, event: 'water_leak' })
  const [owner, guest] = [
    await createPhone({ signedInAs: '13800000001' }),
    await createPhone({ signedInAs: '13800000003' }),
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
