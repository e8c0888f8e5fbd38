/*
 * Follows one shared tank from two sides: the owner binds and unbinds devices and a pet, while a
 * recipient can only leave. The owner's test is a single chain in which each list is opened from
 * the menu, so a dialog has to be closed before the next menu choice. Changes made through the
 * backend while a list is open must appear in it without a reload.
 */
import { expect, test } from 'vitest'
import { backend, createPhone } from './phone'

const TANK = '/pagesG/pet-detail/pet-detail?spaceId=4'
const TERRARIUM = 3
/**
 * This has to stay a string: the value is above 2^53, and as a JavaScript number its last digits
 * would be rounded.
 */
const MAIN_TANK = '1965028713094516737'

test('an owner sees live data of a tank, adds a lamp and a dog to it, and removes the lamp', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  const chooseMenuItem = async (itemName: string) => {
    await page.getByRole('button', { name: '更多' }).click()
    await page.getByRole('button', { name: itemName }).click()
  }
  // A locator is looked up anew at each use, so the same call can follow a row from 在线 to 离线 and
  // finally to its removal. The search stays inside the dialog, so the same name elsewhere on the
  // page does not count.
  const findRow = (name: string) => page.getByRole('dialog').getByRole('listitem').filter({ hasText: name })

  await page.goto(TANK)
  await page.getByRole('heading', { name: '客厅鱼缸' }).waitFor()
  await page.getByText('水温', { exact: true }).waitFor()

  await chooseMenuItem('空间设备')
  await findRow('主缸管家').getByText('在线').waitFor()
  // The list stays open here, so 离线 can only come from a live update.
  await backend.callTestRoute('device', { id: MAIN_TANK, online: false })
  await findRow('主缸管家').getByText('离线').waitFor()

  await page.getByRole('button', { name: '绑定设备' }).click()
  await page.getByRole('button', { name: '备用生态灯' }).click()
  await page.getByText('设备绑定成功').waitFor()
  await chooseMenuItem('空间设备')
  await findRow('备用生态灯').getByRole('button', { name: '解绑' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await findRow('备用生态灯').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: '关闭' }).click()

  await chooseMenuItem('空间宠物')
  // Without exact, 绑定 would also match longer names such as 绑定可乐.
  await page.getByRole('button', { name: '绑定', exact: true }).click()
  await page.getByRole('button', { name: '绑定可乐' }).click()
  await findRow('可乐').getByRole('button', { name: '解绑' }).waitFor()
  await page.getByRole('dialog', { name: '空间宠物列表' }).getByRole('button', { name: '关闭' }).click()

  // On another phone, the owner moves the device 主缸管家 to the terrarium. It must disappear here.
  await chooseMenuItem('空间设备')
  // The row must be there first. Otherwise the wait for its removal would succeed at once on a
  // list that is still loading.
  await findRow('主缸管家').waitFor()
  const { accessToken: token } = await backend.signIn('13800000001')
  const binding = { spaceId: TERRARIUM, objectId: MAIN_TANK, objectType: 2 }
  await backend.call('/app-api/pet/space/updateBind', { method: 'PUT', token, body: binding })
  // Gives the live update at most six seconds to arrive.
  await findRow('主缸管家').waitFor({ state: 'detached', timeout: 6000 })
})

test('a recipient of a shared tank can’t change its devices, and must confirm before leaving it', async () => {
  const { page } = await createPhone({ signedInAs: '13800000003' })
  await page.goto(TANK)
  await page.getByText('受邀').waitFor()
  await page.getByRole('button', { name: '更多' }).click()
  const leaveButton = page.getByRole('button', { name: '删除空间' })
  await leaveButton.waitFor()
  // count() does not wait. The visible leave button proves that the menu is open, and only then
  // does a count of 0 mean that the device entry is withheld.
  expect(await page.getByRole('button', { name: '空间设备' }).count()).toBe(0)

  // Only the owner can bring a shared space back, so one tap is not enough to leave it.
  await leaveButton.click()
  await page.getByText('退出后需要对方重新分享').waitFor()
  await page.getByRole('button', { name: '取消' }).click()
  // After cancelling, the user must still be on the page as a recipient. The menu is then opened
  // again for the real departure.
  await page.getByText('受邀').waitFor()
  await page.getByRole('button', { name: '更多' }).click()
  await leaveButton.click()
  await page.getByRole('button', { name: '退出', exact: true }).click()
  await page.getByText('删除空间成功').waitFor()
})
