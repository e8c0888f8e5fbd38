/*
 * Operates the home page on a simulated phone and checks the result on the page, after reloads and
 * with the backend stopped. Each test creates phones of its own, while the imported backend object
 * is shared. The last test stops that backend and starts another one on the same port and data
 * folder, so the order of its steps matters most.
 */
import { expect, test } from 'vitest'
import type { Locator } from 'playwright-core'
import { buildServer } from '../backend/server'
import { backend, createPhone } from './phone'

const XIAOLIN = '13800000001'
const HOME = '/pages/index/index'
const TANK = 4

/**
 * Rounded, because layout positions can have fractions and the tests compare them exactly. An
 * element that isn't visible has no box, and then the destructuring throws and the test fails.
 */
const getPosition = async (picture: Locator) => {
  const { x, y } = (await picture.boundingBox())!
  return { x: Math.round(x), y: Math.round(y) }
}

test('a user accepts new agreements, skips the guide, and moves a fish, which stays there after a restart', async () => {
  const { page } = await createPhone({ signedInAs: XIAOLIN })
  await page.goto(HOME)
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await page.getByText('已同意协议').waitFor()
  await page.getByRole('button', { name: '跳过' }).click()
  await page.getByText('水温').waitFor()

  const fish = page.locator(`#space-photo-${TANK} img[draggable]`).last()
  const startPosition = await getPosition(fish)
  // The pointer grabs the fish at (+40, +40) from its corner and lets go at (+120, 0), so the fish
  // must move by (+80, −40). From (100, 300) it would go to (180, 260).
  await page.mouse.move(startPosition.x + 40, startPosition.y + 40)
  await page.mouse.down()
  await page.mouse.move(startPosition.x + 120, startPosition.y, { steps: 5 })
  await page.mouse.up()
  const endPosition = { x: startPosition.x + 80, y: startPosition.y - 40 }
  expect(await getPosition(fish)).toEqual(endPosition)
  // A reload before the position is stored would lose it. The key is passed as an argument,
  // because the function runs in the page and can't see the constants of the test.
  await page.waitForFunction((key) => localStorage.getItem(key), `pet_pos_${TANK}`)

  await page.reload()
  expect(await getPosition(fish)).toEqual(endPosition)
  // count() doesn't wait. That is fine here, because getPosition has already waited for the fish.
  expect(await page.getByText('协议已更新').count()).toBe(0)
  await page.touchscreen.tap(endPosition.x + 150, endPosition.y)
  await page.waitForURL(`**/pagesG/pet-detail/pet-detail?spaceId=${TANK}`)
})

test('a user adds a device from the home tab: one without devices gets a search, another one chooses an unused lamp', async () => {
  const { accessToken: token } = await backend.signIn('13800000002')
  const plantBinding = { spaceId: 101, objectId: 101, objectType: 1 }
  await backend.call('/app-api/pet/space/createBind', { token, body: plantBinding })

  // Returns the page right after the tap instead of waiting for a result, because the result
  // differs: one caller expects another page, the other a dialog.
  async function addDevice(signedInAs: string, key: string) {
    const { page } = await createPhone({ signedInAs })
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

test('a user still sees their spaces while the backend is down, and gets changes as soon as it is back', async () => {
  const { page } = await createPhone({ signedInAs: XIAOLIN })
  await page.goto(HOME)
  await page.getByRole('button', { name: '跳过' }).click()
  await page.getByText('水温').waitFor()
  // The next reload happens without a backend, so a service worker must control the page by then
  // to answer its requests.
  await page.waitForFunction(() => navigator.serviceWorker.controller)

  await backend.stop()
  await page.reload()
  await page.getByRole('button', { name: '客厅鱼缸' }).waitFor()
  await page.getByText('网络连接异常').waitFor()

  // With the same data folder and port, the new server knows the same users and tanks, and both
  // the open page and the helper calls below reach it at the old URL.
  const newBackend = await buildServer({ dataDir: backend.dataDir, control: true })
  try {
    await newBackend.listen({ port: Number(new URL(backend.url).port) })
    const { accessToken } = await backend.signIn(XIAOLIN)
    await backend.call('/app-api/pet/space/update', {
      method: 'PUT',
      token: accessToken,
      body: { id: TANK, name: '搬家后的鱼缸' },
    })
    // There is no reload before this, so the page itself must notice that the backend is back and
    // fetch the new name.
    await page.getByRole('button', { name: '搬家后的鱼缸' }).waitFor()
    expect(await page.getByText('网络连接异常').count()).toBe(0)
  } finally {
    await newBackend.close()
  }
})
