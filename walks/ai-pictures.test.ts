import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { backend, look, pick, takePhone } from './phone'

/** What a space shows over its cover. */
const pictureOn = (page: Page, space: string) =>
  page.getByRole('article').filter({ hasText: space }).locator('.pen img').getAttribute('src')

test('a photo of the cat becomes its cartoon while the owner is elsewhere and the app ends', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  await page.goto('/pagesD/pet/pet-info-detail/pet-info-detail?id=3')
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.reload()
  await page.getByRole('button', { name: '卡通图' }).click()
  await pick(page, 'photo/cat-in-the-meadow')
  await page.getByRole('button', { name: '点击上传宠物照片' }).click()
  await backend.control('pictures', { time: 4000 })
  await page.getByRole('button', { name: '生成卡通形象' }).dblclick()
  await page.getByText('AI 正在分析图片').waitFor()
  await page.goBack()
  await page.getByRole('button', { name: '卡通图' }).click()
  // The page that was left may still slide out.
  await page.getByText('AI 正在分析图片').last().waitFor()
  await page.reload()
  // The photo is still there, too.
  await page.getByRole('img', { name: '宠物照片' }).waitFor()
  const cartoon = await page.getByRole('img', { name: '年糕的卡通形象' }).getAttribute('src')
  await look(page)
  await page.getByRole('button', { name: '确认保存' }).dblclick()
  await page.getByText('保存成功').waitFor()
  await expect.poll(() => page.getByRole('button', { name: '卡通图' }).locator('img').getAttribute('src')).toBe(cartoon)
  const saves = (await backend.control('requests')).filter(({ path }: { path: string }) =>
    path.endsWith('/pet/update-cartoon'),
  )
  expect(saves).toHaveLength(1)
  // Its space had a copy of the picture before.
  await page.goto('/pagesD/space/my-space/my-space')
  await expect.poll(() => pictureOn(page, '年糕的小天地')).toBe(cartoon)
})

test('a new pet stands in its new home as soon as it has a cartoon', async () => {
  const { page } = await takePhone({ signedInAs: '13800000041' })
  const { accessToken: token } = await backend.signIn('13800000041')
  const create = (path: string, body: object) => backend.call(path, { method: 'POST', token, body })
  const home = { name: '橘子的家', catatoryId: 5, spaceTemplateId: 51 }
  const { data: spaceId } = await create('/app-api/pet/space/create', home)
  const { data: id } = await create('/app-api/pet/pet/create', { name: '橘子', catatoryId: 5, varietyId: 501, spaceId })
  await backend.control('pictures', { time: 0 })
  await page.goto(`/pagesD/pet/img2img/img2img?petId=${id}&type=pet`)
  await pick(page, 'photo/cat-in-the-meadow')
  await page.getByRole('button', { name: '点击上传宠物照片' }).click()
  await page.getByRole('button', { name: '生成卡通形象' }).click()
  await page.getByText('橘子的主页和空间都会用上它').waitFor()
  await look(page)
  await page.getByRole('button', { name: '确认保存' }).click()
  await page.getByText('保存成功').waitFor()
  await page.goto('/pages/index/index')
  await expect.poll(() => pictureOn(page, '橘子的家')).toContain('/api/files/')
})

test('a space gets a picture of its own, and keeps the name that it was given meanwhile', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  await backend.control('pictures', { time: 0 })
  await page.goto('/pagesD/space/my-space/my-space')
  await page.getByRole('article', { name: '苔藓雨林缸' }).getByRole('button', { name: '选择卡通图' }).click()
  await page.getByRole('button', { name: '用照片生成' }).click()
  await pick(page, 'photo/lizard-basking')
  await page.getByRole('button', { name: '点击上传宠物照片' }).click()
  await page.getByRole('button', { name: '生成卡通形象' }).click()
  await page.getByText('生成结果').waitFor()
  await look(page)

  const { accessToken: token } = await backend.signIn('13800000001')
  await backend.call('/app-api/pet/space/update', { method: 'PUT', token, body: { id: 3, name: '热带雨林' } })
  await page.getByRole('button', { name: '确认保存' }).click()
  await page.getByText('保存成功').waitFor()
  await page.getByRole('article', { name: '热带雨林' }).waitFor()
  await page.goto('/pages/index/index')
  await expect.poll(() => pictureOn(page, '热带雨林')).toContain('/api/files/')
})

test('nine stickers come of a photo: in the app, and on a page without a sign-in', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  await page.goto('/pagesD/pet/meme-generator/meme-generator')
  await pick(page, 'photo/dog-in-the-park')
  await page.getByRole('button', { name: '点击上传宠物照片' }).click()
  await backend.control('next', { path: '/app-api/pet/coze/get-agent-img', status: 503 })
  await page.getByRole('button', { name: '生成表情包' }).click()
  await page.getByRole('alert').getByText('请求超时，请稍后重试').waitFor()
  await look(page)
  await page.getByRole('button', { name: '重试' }).click()
  await page.getByRole('button', { name: '查看表情包 9' }).waitFor()
  const inApp = page.waitForEvent('download')
  await page.getByRole('button', { name: '保存表情包 1' }).click()
  expect((await inApp).suggestedFilename()).toMatch(/\.jpg$/)

  await page.goto('/static/index')
  await page.getByRole('link', { name: '开始使用' }).click()
  await page.locator('#file').setInputFiles('public/static/sample/photo/dog-in-the-park.jpg')
  await page.getByRole('button', { name: '生成表情包' }).dblclick()
  await page.getByRole('img', { name: '早安' }).waitFor()
  expect(await page.getByTitle('下载到手机').count()).toBe(9)
  await page.getByTitle('下载到手机').first().click()
  const onPage = page.waitForEvent('download')
  await page.getByRole('button', { name: '保存到相册' }).click()
  expect((await onPage).suggestedFilename()).toBe('早安.jpg')
})
