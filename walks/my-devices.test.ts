/*
 * Renames, updates and deletes devices in the device list, and checks the cards, the number in the
 * heading and partly the data in the backend. Test routes prepare the backend's answer to the next
 * request, so they are called before the click that sends it. The second test covers a list that
 * loads in portions while it gets shorter.
 */
import { expect, test } from 'vitest'
import { backend, waitToAvoidDoubleTap, createPhone } from './phone'

const DEVICES = '/pagesC/device/my-devices/my-devices'

test('an owner renames a device, updates its firmware, and deletes another one together with its tasks in scenes', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto(DEVICES)
  await page.getByRole('heading', { name: '我的设备(8)' }).waitFor()

  const light = page.getByRole('article', { name: '水草补光灯' })
  await light.getByRole('button', { name: '更多操作' }).click()
  await light.getByRole('button', { name: '重命名' }).click()
  await page.getByRole('textbox', { name: '设备名称' }).fill('草缸灯')
  await page.keyboard.press('Enter')
  // A locator searches anew at each use, so `light` finds nothing once the card has its new name.
  // `renamed` also works after the reload.
  const renamed = page.getByRole('article', { name: '草缸灯' })
  await renamed.getByRole('button', { name: '检查更新' }).click()
  await page.getByRole('button', { name: '立即升级' }).click()
  await page.getByText('升级已启动').waitFor()
  await page.getByRole('button', { name: '知道了' }).click()
  // After a reload, the name and the firmware version can't come from the memory of the old page.
  await page.reload()
  await renamed.getByRole('button', { name: '更多操作' }).click()
  await renamed.getByText('1.1.0').waitFor()

  const tank = page.getByRole('article', { name: '主缸管家' })
  await tank.getByRole('button', { name: '更多操作' }).click()
  await waitToAvoidDoubleTap(page)
  await tank.getByRole('button', { name: '删除' }).click()
  const confirmButton = page.getByRole('dialog').getByRole('button', { name: '删除' })
  // Only the next deletion is refused. The dialog must stay open after the error, because the same
  // button is clicked again and then succeeds.
  await backend.callTestRoute('next', {
    path: '/app-api/iot/device/delete/1965028713094516737',
    code: 1004,
    msg: '设备正在升级',
  })
  await confirmButton.click()
  await page.getByText('设备正在升级').waitFor()
  await confirmButton.click()
  await page.getByRole('heading', { name: '我的设备(7)' }).waitFor()
  expect(await tank.count()).toBe(0)

  const { accessToken: token } = await backend.signIn('13800000001')
  const { data } = await backend.call('/app-api/iot/scene/action/page?pageSize=100', { token })
  // Searching the serialized list finds the id in whatever field an action holds it.
  expect(JSON.stringify(data.list)).not.toContain('1965028713094516737')
})

test('an owner of 24 devices deletes one in the middle of the list, and still finds all others below it', async () => {
  const { page } = await createPhone({ signedInAs: '13800000002' })
  // The window is so low that the end of the first ten rows is not visible with any font. Otherwise the next rows would
  // load at once.
  await page.setViewportSize({ width: 390, height: 600 })
  await page.goto(DEVICES)
  const cards = page.getByRole('article')
  await expect.poll(() => cards.count(), { timeout: 10_000 }).toBe(10)
  // Deleting the sixth row moves the rows below up by one. If the page then just asked for rows 11
  // to 20, it would miss the former row 11, which is now row 10, and end with 22 cards instead of
  // 23.
  await cards.nth(5).getByRole('button', { name: '更多操作' }).click()
  await cards.nth(5).getByRole('button', { name: '删除' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '删除' }).click()
  await page.getByRole('heading', { name: '我的设备(23)' }).waitFor()
  // Each poll scrolls to the end again, because every new portion of rows moves the end further
  // down.
  const scrollAndCount = async () => {
    await page.locator('.list-end').scrollIntoViewIfNeeded()
    return cards.count()
  }
  await expect.poll(scrollAndCount, { timeout: 15_000 }).toBe(23)
  await page.getByText('没有更多设备了').waitFor()
})
