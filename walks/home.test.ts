import { expect, test } from 'vitest'
import type { Locator } from 'playwright-core'
import { buildServer } from '../backend/server'
import { backend, takePhone } from './phone'

const XIAOLIN = '13800000001'
const HOME = '/pages/index/index'
const TANK = 4

const placeOf = async (picture: Locator) => {
  const { x, y } = (await picture.boundingBox())!
  return { x: Math.round(x), y: Math.round(y) }
}

test('a first morning: new agreements, the guide, the spaces, and a fish that stays where it was put', async () => {
  const { page } = await takePhone({ signedInAs: XIAOLIN })
  await page.goto(HOME)
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await page.getByText('已同意协议').waitFor()
  await page.getByRole('button', { name: '跳过' }).click()
  await page.getByText('水温').waitFor()

  const fish = page.locator(`#space-photo-${TANK} img[draggable]`).last()
  const before = await placeOf(fish)
  await page.mouse.move(before.x + 40, before.y + 40)
  await page.mouse.down()
  await page.mouse.move(before.x + 120, before.y, { steps: 5 })
  await page.mouse.up()
  const after = { x: before.x + 80, y: before.y - 40 }
  expect(await placeOf(fish)).toEqual(after)
  await page.waitForFunction((key) => localStorage.getItem(key), `pet_pos_${TANK}`)

  await page.reload()
  expect(await placeOf(fish)).toEqual(after)
  expect(await page.getByText('协议已更新').count()).toBe(0)
  await page.touchscreen.tap(after.x + 150, after.y)
  await page.waitForURL(`**/pagesG/pet-detail/pet-detail?spaceId=${TANK}`)
})

test('from home a first device is searched for; those that live nowhere yet are there to choose', async () => {
  const { accessToken: token } = await backend.signIn('13800000002')
  const plant = { spaceId: 101, objectId: 101, objectType: 1 }
  await backend.call('/app-api/pet/space/createBind', { token, body: plant })

  async function addDevice(signedInAs: string, key: string) {
    const { page } = await takePhone({ signedInAs })
    await page.goto(HOME)
    await page.getByRole('button', { name: '同意', exact: true }).click()
    await page.getByRole('button', { name: '跳过' }).click()
    await page.locator('.pager').press(key)
    await page.getByRole('button', { name: '添加设备', exact: true }).tap()
    return page
  }
  await (await addDevice('13800000003', 'ArrowRight')).waitForURL('**/add-device?spaceId=5')

  const page = await addDevice('13800000002', 'ArrowLeft')
  await page.getByRole('dialog').getByRole('button', { name: '柜子灯7号' }).tap()
  await page.getByRole('region', { name: '灯光控制' }).waitFor()
})

test('spaces stay while the backend is gone, and follow it when it is back', async () => {
  const { page } = await takePhone({ signedInAs: XIAOLIN })
  await page.goto(HOME)
  await page.getByRole('button', { name: '跳过' }).click()
  await page.getByText('水温').waitFor()
  await page.waitForFunction(() => navigator.serviceWorker.controller)

  await backend.stop()
  await page.reload()
  await page.getByRole('button', { name: '客厅鱼缸' }).waitFor()
  await page.getByText('网络连接异常').waitFor()

  const again = await buildServer({ dataDir: backend.dataDir, control: true })
  try {
    await again.listen({ port: Number(new URL(backend.url).port) })
    const { accessToken } = await backend.signIn(XIAOLIN)
    await backend.call('/app-api/pet/space/update', {
      method: 'PUT',
      token: accessToken,
      body: { id: TANK, name: '搬家后的鱼缸' },
    })
    await page.getByRole('button', { name: '搬家后的鱼缸' }).waitFor()
    expect(await page.getByText('网络连接异常').count()).toBe(0)
  } finally {
    await again.close()
  }
})
