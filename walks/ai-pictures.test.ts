import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { backend, waitToAvoidDoubleTap, setPhotosToPick, createPhone } from './phone'

/** Returns the URL of the picture that the card of a space shows in front of the cover. */
const getSpacePicture = (page: Page, space: string) =>
  page.getByRole('article').filter({ hasText: space }).locator('.pen img').getAttribute('src')

test('the owner of a cat gets a cartoon of it, even if they leave the page and restart the app in the meantime', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto('/pagesD/pet/pet-info-detail/pet-info-detail?id=3')
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.reload()
  await page.getByRole('button', { name: '卡通图' }).click()
  await setPhotosToPick(page, 'photo/cat-in-the-meadow')
  await page.getByRole('button', { name: '点击上传宠物照片' }).click()
  await backend.callTestRoute('pictures', { time: 4000 })
  await page.getByRole('button', { name: '生成卡通形象' }).dblclick()
  await page.getByText('AI 正在分析图片').waitFor()
  await page.goBack()
  await page.getByRole('button', { name: '卡通图' }).click()
  // Uses the last one, because the previous page may still be visible while it slides out.
  await page.getByText('AI 正在分析图片').last().waitFor()
  await page.reload()
  // The restarted app still shows the photo.
  await page.getByRole('img', { name: '宠物照片' }).waitFor()
  const cartoon = await page.getByRole('img', { name: '年糕的卡通形象' }).getAttribute('src')
  await waitToAvoidDoubleTap(page)
  await page.getByRole('button', { name: '确认保存' }).dblclick()
  await page.getByText('保存成功').waitFor()
  await expect.poll(() => page.getByRole('button', { name: '卡通图' }).locator('img').getAttribute('src')).toBe(cartoon)
  const saveRequests = (await backend.callTestRoute('requests')).filter(({ path }: { path: string }) =>
    path.endsWith('/pet/update-cartoon'),
  )
  expect(saveRequests).toHaveLength(1)
  // The space of the cat also shows the new cartoon.
  await page.goto('/pagesD/space/my-space/my-space')
  await expect.poll(() => getSpacePicture(page, '年糕的小天地')).toBe(cartoon)
})

test('the home tab shows a new pet in its space as soon as the pet has a cartoon', async () => {
  const { page } = await createPhone({ signedInAs: '13800000041' })
  const { accessToken: token } = await backend.signIn('13800000041')
  const createRecord = (path: string, body: object) => backend.call(path, { method: 'POST', token, body })
  const space = { name: '橘子的家', catatoryId: 5, spaceTemplateId: 51 }
  const { data: spaceId } = await createRecord('/app-api/pet/space/create', space)
  const { data: id } = await createRecord('/app-api/pet/pet/create', {
    name: '橘子',
    catatoryId: 5,
    varietyId: 501,
    spaceId,
  })
  await backend.callTestRoute('pictures', { time: 0 })
  await page.goto(`/pagesD/pet/img2img/img2img?petId=${id}&type=pet`)
  await setPhotosToPick(page, 'photo/cat-in-the-meadow')
  await page.getByRole('button', { name: '点击上传宠物照片' }).click()
  await page.getByRole('button', { name: '生成卡通形象' }).click()
  await page.getByText('橘子的主页和空间都会用上它').waitFor()
  await waitToAvoidDoubleTap(page)
  await page.getByRole('button', { name: '确认保存' }).click()
  await page.getByText('保存成功').waitFor()
  await page.goto('/pages/index/index')
  await expect.poll(() => getSpacePicture(page, '橘子的家')).toContain('/api/files/')
})

test('the owner of a space creates a picture for it, which does not undo a change of its name from another phone', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await backend.callTestRoute('pictures', { time: 0 })
  await page.goto('/pagesD/space/my-space/my-space')
  await page.getByRole('article', { name: '苔藓雨林缸' }).getByRole('button', { name: '选择卡通图' }).click()
  await page.getByRole('button', { name: '用照片生成' }).click()
  await setPhotosToPick(page, 'photo/lizard-basking')
  await page.getByRole('button', { name: '点击上传宠物照片' }).click()
  await page.getByRole('button', { name: '生成卡通形象' }).click()
  await page.getByText('生成结果').waitFor()
  await waitToAvoidDoubleTap(page)

  const { accessToken: token } = await backend.signIn('13800000001')
  await backend.call('/app-api/pet/space/update', { method: 'PUT', token, body: { id: 3, name: '热带雨林' } })
  await page.getByRole('button', { name: '确认保存' }).click()
  await page.getByText('保存成功').waitFor()
  await page.getByRole('article', { name: '热带雨林' }).waitFor()
  await page.goto('/pages/index/index')
  await expect.poll(() => getSpacePicture(page, '热带雨林')).toContain('/api/files/')
})

test('a user turns a photo into nine stickers and saves one, in the app and on the web page without sign-in', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto('/pagesD/pet/meme-generator/meme-generator')
  await setPhotosToPick(page, 'photo/dog-in-the-park')
  await page.getByRole('button', { name: '点击上传宠物照片' }).click()
  await backend.callTestRoute('next', { path: '/app-api/pet/coze/get-agent-img', status: 503 })
  await page.getByRole('button', { name: '生成表情包' }).click()
  await page.getByRole('alert').getByText('请求超时，请稍后重试').waitFor()
  await waitToAvoidDoubleTap(page)
  await page.getByRole('button', { name: '重试' }).click()
  await page.getByRole('button', { name: '查看表情包 9' }).waitFor()
  const downloadInApp = page.waitForEvent('download')
  await page.getByRole('button', { name: '保存表情包 1' }).click()
  expect((await downloadInApp).suggestedFilename()).toMatch(/\.jpg$/)

  await page.goto('/static/index')
  await page.getByRole('link', { name: '开始使用' }).click()
  await page.locator('#file').setInputFiles('public/static/sample/photo/dog-in-the-park.jpg')
  await page.getByRole('button', { name: '生成表情包' }).dblclick()
  await page.getByRole('img', { name: '早安' }).waitFor()
  expect(await page.getByTitle('下载到手机').count()).toBe(9)
  await page.getByTitle('下载到手机').first().click()
  const downloadOnWebPage = page.waitForEvent('download')
  await page.getByRole('button', { name: '保存到相册' }).click()
  expect((await downloadOnWebPage).suggestedFilename()).toBe('早安.jpg')
})
