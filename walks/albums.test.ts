import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { backend, setPhotosToPick, createPhone } from './phone'

const ALBUMS = '/pagesD/pet/pet-memory/pet-memory?petId=3'

async function holdTab(page: Page, name: string) {
  const { x, y } = (await page.getByRole('tab', { name }).boundingBox())!
  await page.mouse.move(x + 40, y + 40)
  await page.mouse.down()
  await page.getByRole('button', { name: '编辑相册' }).waitFor()
  await page.mouse.up()
}

test('a user creates an album, uploads photos again after an error, moves two to another album and deletes the album', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto(ALBUMS)
  // Files can be saved on the phone only after the second start, because they need the service worker.
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.reload()
  await page.getByRole('button', { name: '创建相册' }).click()
  await page.getByRole('textbox').fill('海边')
  await page.getByRole('button', { name: '创建', exact: true }).dblclick()
  await page.getByText('创建成功').waitFor()
  expect(await page.getByRole('tab', { name: '海边' }).count()).toBe(1)

  await page.getByRole('tab', { name: '海边' }).click()
  await setPhotosToPick(page, 'moment/sofa', 'moment/box', 'moment/night')
  await backend.callTestRoute('next', { path: '/app-api/pet/photos/create', code: 1004, msg: '空间不足' })
  await page.getByRole('button', { name: '上传照片' }).click()
  await page.getByText('成功上传 2 张照片').waitFor()
  // The restarted app still has the photo that was not uploaded.
  await page.reload()
  await page.getByRole('tab', { name: '海边' }).click()
  await page.getByRole('button', { name: '上传失败的照片' }).click()
  await page.getByRole('button', { name: '重新上传' }).click()
  await page.getByText('成功上传 1 张照片').waitFor()
  await page.getByRole('tab', { name: /3\s*海边/ }).waitFor()
  // The photos are 600 px wide, but the list loads smaller versions.
  const tile = page.getByRole('button', { name: '照片 1' }).locator('img')
  await expect.poll(() => tile.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBe(480)

  await page.getByRole('button', { name: '选择照片' }).click()
  await page.getByRole('checkbox', { name: '照片 1' }).click()
  await page.getByRole('checkbox', { name: '照片 3' }).click()
  await page.getByRole('button', { name: '迁移' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '在家的日子' }).click()
  await page.getByText('已迁移 2 张照片').waitFor()
  await page.getByRole('tab', { name: /8\s*在家的日子/ }).waitFor()

  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await holdTab(page, '海边')
  await page.getByRole('button', { name: '删除相册' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '删除', exact: true }).click()
  await page.getByText('删除成功').waitFor()
  expect(await page.getByRole('tab', { name: '海边' }).count()).toBe(0)
})

test('a user deletes three photos, gets an error after the first ones, and sees which photos are left', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto(ALBUMS)
  await page.getByRole('tab', { name: /4\s*春天的院子/ }).click()
  await page.getByRole('button', { name: '选择照片' }).click()
  for (const number of [1, 2, 3]) await page.getByRole('checkbox', { name: `照片 ${number}` }).click()
  await page.getByRole('button', { name: '删除' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByText('确定要删除选中的 3 张照片吗？').waitFor()
  await page.route('**/photos/delete?id=3', (route) => route.fulfill({ json: { code: 1004, msg: '照片被锁定' } }), {
    times: 1,
  })
  await dialog.getByRole('button', { name: '删除', exact: true }).click()
  await dialog.getByText('照片被锁定').waitFor()
  await page.getByRole('tab', { name: /3\s*春天的院子/ }).waitFor()
  await dialog.getByRole('button', { name: '删除', exact: true }).click()
  await page.getByRole('tab', { name: /1\s*春天的院子/ }).waitFor()
})

test('photos that a user adds without a network are uploaded later, into an album that is created for them', async () => {
  const { page, phone } = await createPhone({ signedInAs: '13800000001' })
  await page.goto('/pagesD/pet/pet-memory/pet-memory?petId=4')
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.reload()
  await page.getByRole('tab', { name: '成长轨迹' }).waitFor()
  await setPhotosToPick(page, 'moment/sofa', 'moment/box')
  // Simulates a phone without https, where a saved file has another URL after each start of the app.
  await page.evaluate(() => (window.simulatedPhone!.savesFiles = false))
  await phone.setOffline(true)
  await page.getByRole('button', { name: '上传照片' }).click()
  await page.getByText('2 张等待上传').waitFor()
  // The upload must continue after a restart of the app, also if the user doesn't open the album again.
  await page.goto('/pages/index/index')
  await phone.setOffline(false)
  const { accessToken: token } = await backend.signIn('13800000001')
  const getAlbumTitles = async () => {
    const { data } = await backend.call('/app-api/pet/album/page?petId=4', { token })
    return data.list.map(({ title }: { title: string }) => title)
  }
  await expect.poll(getAlbumTitles, { timeout: 20_000 }).toContain('默认相册')
  await page.goto('/pagesD/pet/pet-memory/pet-memory?petId=4')
  const album = page.getByRole('tab', { name: /2\s*默认相册/ })
  await album.waitFor()
  // The app may not have received the reply for the last photo. It then sends the photo again, but the album must not
  // contain it twice.
  await expect.poll(() => page.getByRole('button', { name: '等待上传的照片' }).count()).toBe(0)
  expect(await album.count()).toBe(1)
})

test('a user scrolls to the end of an album with 100 photos, which only draws the photos near the screen', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  const { accessToken: token } = await backend.signIn('13800000001')
  const create = (path: string, body: object) => backend.call(`/app-api/pet/${path}`, { token, body })
  const { data: albumId } = await create('album/create', { petId: 5, title: '很长' })
  for (let number = 1; number <= 100; number++)
    await create('photos/create', { albumId, photoUrl: `/static/sample/moment/sofa.jpg?${number}` })
  await page.goto('/pagesD/pet/pet-memory/pet-memory?petId=5')
  await page.getByRole('tab', { name: '很长' }).click()
  const last = page.getByRole('button', { name: '照片 100' })
  const tiles = page.getByRole('button', { name: /^照片 \d+$/ })
  while (!(await last.count())) await tiles.last().scrollIntoViewIfNeeded()
  expect(await tiles.count()).toBeLessThan(70)
  await last.click()
  await page.getByText('100 / 100').waitFor()
})

test('a user sees an album again without a network', async () => {
  const { page, phone } = await createPhone({ signedInAs: '13800000001' })
  await page.goto('/pagesD/pet/pet-album-list/pet-album-list')
  await page.getByRole('button', { name: '可乐' }).click()
  await page.getByRole('tab', { name: '狗朋友' }).waitFor()
  await page.getByRole('button', { name: '照片 2' }).waitFor()
  await page.goBack()
  await page.getByRole('tab', { name: '狗朋友' }).waitFor({ state: 'detached' })
  await phone.setOffline(true)
  await page.getByRole('button', { name: '可乐' }).click()
  await page.getByRole('button', { name: '照片 2' }).last().waitFor()
  expect(await page.getByRole('tab').count()).toBe(3)
})
