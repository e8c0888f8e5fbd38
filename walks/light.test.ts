/*
 * Checks the light controls and leak alarms of a tank page from two sides: the tests operate the
 * page and read which commands reached the devices, or they change a device through test routes
 * and wait for the page to react. The tests open the same page as the same user. Steps that read a
 * value only once come after a wait for a text that shows the page is ready.
 */
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { backend, getCommandsSentToDevices, createPhone } from './phone'

const TANK = '/pagesG/pet-detail/pet-detail?spaceId=4'
/**
 * Device ids stay strings. With 19 digits they exceed 2^53, so JavaScript numbers would round
 * them.
 */
const MAIN_TANK = '1965028713094516737'
const BREEDING_TANK = '1965031946202451969'

test('an owner dims a lamp, chooses another lamp and a colour, and switches it off; the light of another tank stays on', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto(TANK)
  const card = page.getByRole('region', { name: '灯光控制' })
  const waitForText = (text: string) => card.getByText(text, { exact: true }).waitFor()
  await waitForText('亮度：80%')

  const slider = card.locator('.slider')
  await slider.scrollIntoViewIfNeeded()
  const { x, y, width, height } = (await slider.boundingBox())!
  // The drag starts at 80% of the width, which matches the current brightness, and ends at a
  // quarter, which must give 25%. The pointer also drifts to the lower edge, which must not
  // matter.
  await page.mouse.move(x + width * 0.8, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width / 4, y + height, { steps: 5 })
  await waitForText('亮度：25%')
  // The label follows the pointer during the drag, but a command may only be sent on release.
  expect(await getCommandsSentToDevices()).toEqual([])
  await page.mouse.up()

  await card.getByRole('button', { name: '左灯' }).tap()
  await waitForText('亮度：60%')

  await card.getByRole('button', { name: '自定义颜色' }).tap()
  await page.getByRole('button', { name: '#FF0080' }).tap()
  await page.getByRole('button', { name: '#0040FF' }).tap()
  await page.getByRole('button', { name: '关闭' }).tap()

  await card.getByRole('switch').tap()
  await page.getByText('灯已关闭').waitFor()
  // The whole list is compared in order, so an extra brightness from the middle of the drag would
  // fail the test. The colours are the numbers of the hex codes on the buttons: '#FF0080' is
  // 0xff0080.
  expect(await getCommandsSentToDevices()).toEqual([
    ['6737', 'light_brightness', 25],
    ['6737', 'light_ctrl_sele_silent', 1],
    ['6737', 'light_color', 0xff0080],
    ['6737', 'light_color', 0x0040ff],
    ['6737', 'light_on', false],
  ])

  await card.getByRole('button', { name: '繁殖缸管家' }).tap()
  await waitForText('亮度：35%')
  expect(await card.getByRole('switch').getAttribute('aria-checked')).toBe('true')
})

/**
 * Simulates leaks until the page shows an alarm. The first one may come too early, before the page is connected to the
 * backend.
 */
async function waitForLeakAlarm(page: Page, deviceId: string, deviceName: string) {
  const alarm = page.getByRole('article').filter({ hasText: `[${deviceName}] 漏水告警` })
  // Runs the callback again whenever it throws, for up to 20 seconds. Each round sends a new leak
  // and waits just one second, since a longer wait would leave time for few attempts.
  await vi.waitFor(
    async () => {
      await backend.callTestRoute('device', { id: deviceId, event: 'water_leak' })
      await alarm.waitFor({ timeout: 1000 })
    },
    { timeout: 20_000 },
  )
  await alarm.tap()
  await alarm.waitFor({ state: 'detached' })
}

test('an owner sees leak alarms of all tanks at once, also after the app was in the background and without a network', async () => {
  const { page, phone } = await createPhone({ signedInAs: '13800000001' })
  await page.goto(TANK)
  await page.getByRole('region', { name: '灯光控制' }).waitFor()
  await waitForLeakAlarm(page, MAIN_TANK, '主缸管家')

  // The app returns to the foreground while still offline. The network only comes back after the
  // page has shown the error, so the next alarm proves that the page has connected again.
  await page.evaluate(() => window.simulatedPhone!.hideApp!())
  await phone.setOffline(true)
  await page.evaluate(() => window.simulatedPhone!.showApp!())
  await page.getByText('网络连接异常').waitFor()
  await phone.setOffline(false)
  await waitForLeakAlarm(page, BREEDING_TANK, '繁殖缸管家')
})

test('a user who switches an offline lamp gets an error message', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto(TANK)
  const card = page.getByRole('region', { name: '灯光控制' })
  // Waiting for the online state first proves that the later change to offline arrives in the open
  // page. `pressed` makes sure that this is the chosen lamp, the one the switch controls.
  await card.getByRole('button', { name: /主缸管家.*在线/, pressed: true }).waitFor()
  await backend.callTestRoute('device', { id: MAIN_TANK, online: false })
  await card.getByRole('button', { name: /主缸管家.*离线/, pressed: true }).waitFor()
  await card.getByRole('switch').tap()
  await page.getByText('设备离线，无法操作').waitFor()
})
