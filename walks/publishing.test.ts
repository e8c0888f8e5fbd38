/*
 * Publishes a short post and an article through the app's forms and checks the results from
 * outside the forms. The post is counted in the list that the backend returns, and the article is
 * opened on a second phone where nobody is signed in. Both tests read the list as the author, with
 * `module` 1 for the post and 2 for the article.
 */
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { backend, createPhone } from './phone'

// A single step may already wait for 45 seconds, so a test with many steps needs a higher limit.
vi.setConfig({ testTimeout: 120_000 })

const findButton = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

test('a user publishes a post only once, although the app restarts while they write and a reply is lost', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto('/pagesE/community/publish')
  await findButton(page, '发想法').click()
  // The text ends in an unfinished topic, for which the app then suggests '#开缸日记'.
  await page.getByRole('textbox', { name: '正文' }).fill('石头先放好 #开缸')
  await page.getByRole('button', { name: '#开缸日记' }).click()
  await page.reload()
  await findButton(page, '恢复').click()
  await page.getByRole('textbox', { name: '标题' }).fill('新缸第一天')

  await findButton(page, '发布').click()
  await findButton(page, '水草缸').click()
  // The answer is lost after the backend has received the request, and the double click adds a
  // second chance for a duplicate. The count at the end must still be 1.
  await backend.callTestRoute('next', { path: '/app-api/community/post/add', drop: 'answer' })
  await findButton(page, '发布').dblclick()
  await page.getByText('发布成功').waitFor()
  // The new post opens. "Back" leads to the home tab, not to the form.
  await page.getByRole('heading', { name: '新缸第一天' }).waitFor()
  await page.goBack()
  await page.waitForURL(/pages\/index/)

  const { accessToken, userId } = await backend.signIn('13800000001')
  const body = { pageNo: 1, pageSize: 20, userId, module: 1 }
  const { data } = await backend.call('/app-api/community/post/list', { token: accessToken, body })
  expect(data.list.filter(({ title }: { title: string }) => title === '新缸第一天')).toHaveLength(1)
})

test('a user writes an article with a topic, a picture and bold text, and a reader sees the same', async () => {
  const { page } = await createPhone({ signedInAs: '13800000002' })
  await page.goto('/pagesE/community/publish-article')
  await page.getByRole('textbox', { name: '标题' }).fill('晒台要多热')
  await page.getByRole('textbox', { name: '正文' }).click()
  // Typed key by key, so that the editor reacts to '#爬' with a suggestion. The '<' must reach the
  // reader as a character and not as the start of a tag.
  await page.keyboard.type('KH<GH 的缸 #爬')
  await page.getByRole('button', { name: '#爬宠饲养' }).click()
  // The file is built inside the page, because a `File` cannot be passed in from the test. It must
  // be in place before 图片 is tapped.
  await page.evaluate(async () => {
    const bytes = await (await fetch('/static/logo.png')).blob()
    window.simulatedPhone!.picks = [new File([bytes], 'lamp.png', { type: 'image/png' })]
  })
  await findButton(page, '图片').click()
  await page.locator('.tiptap img[alt]:not([alt=""])').waitFor()
  await findButton(page, '格式').click()
  // Nothing is selected, so bold applies to the text typed next.
  await findButton(page, '加粗').click()
  await page.keyboard.type('38 度')

  await findButton(page, '发布').click()
  await findButton(page, '新手入门').click()
  await findButton(page, '发布').click()
  await page.getByText('发布成功').waitFor()

  const { accessToken, userId } = await backend.signIn('13800000002')
  const body = { pageNo: 1, pageSize: 20, userId, module: 2 }
  const { data } = await backend.call('/app-api/community/post/list', { token: accessToken, body })
  const { page: reader } = await createPhone()
  // Takes the first entry, so the list has to start with the newest article.
  await reader.goto(`/pagesE/community/forum-detail?id=${data.list[0].id}`)
  const text = reader.locator('.rich-text')
  await text.getByText('KH<GH 的缸').waitFor()
  // Reading from a locator with several matches throws, so this and the next check also fail if
  // there is a second `span` or `strong`.
  expect(await text.locator('span').getAttribute('style')).toBe('color: #2196f3;')
  expect(await text.locator('strong').textContent()).toBe('38 度')
  const picture = text.locator('img')
  expect(await picture.getAttribute('src')).toContain('/api/files/')
  // An address alone does not prove that there is a picture. `decode()` rejects if the image
  // cannot be loaded or decoded.
  await picture.evaluate((image: HTMLImageElement) => image.decode())
})
