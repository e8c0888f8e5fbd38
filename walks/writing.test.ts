/*
 * Publishes a short idea and a formatted article, then checks the stored result apart from the
 * page that wrote it. Both tests type into the editor, choose a category and publish, then sign in
 * to the backend separately and list the user's posts. The idea has to survive a reload and a lost
 * answer without being doubled. The article is opened on a second phone to see that its formatting
 * arrives intact.
 */
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { backend, takePhone } from './phone'

// Gives each test in here up to two minutes.
vi.setConfig({ testTimeout: 120_000 })

/**
 * The exact match keeps short names such as 发布 from also matching longer ones that contain them.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

test('an idea outlives a restart and a lost answer, and is there once', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  await page.goto('/pagesE/community/publish')
  await button(page, '发想法').click()
  await page.getByRole('textbox', { name: '正文' }).fill('石头先放好 #开缸')
  await page.getByRole('button', { name: '#开缸日记' }).click()
  // Discards everything the page held in memory, so 恢复 must bring the text back from a stored
  // draft. The title is added only afterwards.
  await page.reload()
  await button(page, '恢复').click()
  await page.getByRole('textbox', { name: '标题' }).fill('新缸第一天')

  await button(page, '发布').click()
  await button(page, '水草缸').click()
  // Has to be set before the click that sends the post. The lost answer and the double click are
  // two separate ways to create the post twice.
  await backend.control('next', { path: '/app-api/community/post/add', drop: 'answer' })
  await button(page, '发布').dblclick()
  await page.getByText('发布成功').waitFor()
  // There it is, and from it the way leads home, not back to writing.
  await page.getByRole('heading', { name: '新缸第一天' }).waitFor()
  await page.goBack()
  await page.waitForURL(/pages\/index/)

  const { accessToken, userId } = await backend.signIn('13800000001')
  const body = { pageNo: 1, pageSize: 20, userId, module: 1 }
  const { data } = await backend.call('/app-api/community/post/list', { token: accessToken, body })
  // A length of 0 would mean a lost post, and 2 a repeated one.
  expect(data.list.filter(({ title }: { title: string }) => title === '新缸第一天')).toHaveLength(1)
})

test('an article with a topic and a picture reads as it was written', async () => {
  const { page } = await takePhone({ signedInAs: '13800000002' })
  await page.goto('/pagesE/community/publish-article')
  await page.getByRole('textbox', { name: '标题' }).fill('晒台要多热')
  await page.getByRole('textbox', { name: '正文' }).click()
  // The < must come through as text: read as markup, it could swallow what follows. Typing goes to
  // the focused element, hence the click before.
  await page.keyboard.type('KH<GH 的缸 #爬')
  await page.getByRole('button', { name: '#爬宠饲养' }).click()
  await page.evaluate(async () => {
    const bytes = await (await fetch('/static/logo.png')).blob()
    // The simulated phone hands over this file when a picture is chosen, so it must be in place
    // before 图片 is clicked.
    window.simulatedPhone!.picks = [new File([bytes], 'lamp.png', { type: 'image/png' })]
  })
  await button(page, '图片').click()
  // Images with an empty alt inside the editor are not the inserted picture and don't end the
  // wait.
  await page.locator('.tiptap img[alt]:not([alt=""])').waitFor()
  await button(page, '格式').click()
  await button(page, '加粗').click()
  await page.keyboard.type('38 度')

  await button(page, '发布').click()
  await button(page, '新手入门').click()
  await button(page, '发布').click()
  await page.getByText('发布成功').waitFor()

  const { accessToken, userId } = await backend.signIn('13800000002')
  const body = { pageNo: 1, pageSize: 20, userId, module: 2 }
  const { data } = await backend.call('/app-api/community/post/list', { token: accessToken, body })
  const { page: reader } = await takePhone()
  // Takes the first entry of the list as the article just published.
  await reader.goto(`/pagesE/community/forum-detail?id=${data.list[0].id}`)
  const text = reader.locator('.rich-text')
  await text.getByText('KH<GH 的缸').waitFor()
  // Locators are strict, so this also fails if the text holds more than one span.
  expect(await text.locator('span').getAttribute('style')).toBe('color: #2196f3;')
  expect(await text.locator('strong').textContent()).toBe('38 度')
  const picture = text.locator('img')
  expect(await picture.getAttribute('src')).toContain('/api/files/')
  // decode() rejects if the picture can't be loaded, so a correct address alone is not enough.
  await picture.evaluate((image: HTMLImageElement) => image.decode())
})
