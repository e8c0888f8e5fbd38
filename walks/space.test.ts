import { expect, test } from 'vitest'
import { backend, takePhone } from './phone'

const TANK = '/pagesG/pet-detail/pet-detail?spaceId=4'
const TERRARIUM = 3
const MAIN_TANK = '1965028713094516737'

test('a person sees the tank live, takes a lamp and a dog in, and the lamp out again', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  const choose = async (entry: string) => {
    await page.getByRole('button', { name: '更多' }).click()
    await page.getByRole('button', { name: entry }).click()
  }
  const row = (name: string) => page.getByRole('dialog').getByRole('listitem').filter({ hasText: name })

  await page.goto(TANK)
  await page.getByRole('heading', { name: '客厅鱼缸' }).waitFor()
  await page.getByText('水温', { exact: true }).waitFor()

  await choose('空间设备')
  await row('主缸管家').getByText('在线').waitFor()
  await backend.control('device', { id: MAIN_TANK, online: false })
  await row('主缸管家').getByText('离线').waitFor()

  await page.getByRole('button', { name: '绑定设备' }).click()
  await page.getByRole('button', { name: '备用生态灯' }).click()
  await page.getByText('设备绑定成功').waitFor()
  await choose('空间设备')
  await row('备用生态灯').getByRole('button', { name: '解绑' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await row('备用生态灯').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: '关闭' }).click()

  await choose('空间宠物')
  await page.getByRole('button', { name: '绑定', exact: true }).click()
  await page.getByRole('button', { name: '绑定可乐' }).click()
  await row('可乐').getByRole('button', { name: '解绑' }).waitFor()
  await page.getByRole('dialog', { name: '空间宠物列表' }).getByRole('button', { name: '关闭' }).click()

  // Another phone gives the keeper to the terrarium: here nobody can feed with it any longer.
  await choose('空间设备')
  await row('主缸管家').waitFor()
  const { accessToken: token } = await backend.signIn('13800000001')
  const binding = { spaceId: TERRARIUM, objectId: MAIN_TANK, objectType: 2 }
  await backend.call('/app-api/pet/space/updateBind', { method: 'PUT', token, body: binding })
  await row('主缸管家').waitFor({ state: 'detached', timeout: 6000 })
})

test('a guest sees the tank, but not how to change who lives there, and leaves it only on purpose', async () => {
  const { page } = await takePhone({ signedInAs: '13800000003' })
  await page.goto(TANK)
  await page.getByText('受邀').waitFor()
  await page.getByRole('button', { name: '更多' }).click()
  const leave = page.getByRole('button', { name: '删除空间' })
  await leave.waitFor()
  expect(await page.getByRole('button', { name: '空间设备' }).count()).toBe(0)

  // Only the owner can bring a shared space back, so one tap is not enough to leave it.
  await leave.click()
  await page.getByText('退出后需要对方重新分享').waitFor()
  await page.getByRole('button', { name: '取消' }).click()
  await page.getByText('受邀').waitFor()
  await page.getByRole('button', { name: '更多' }).click()
  await leave.click()
  await page.getByRole('button', { name: '退出', exact: true }).click()
  await page.getByText('删除空间成功').waitFor()
})
