/*
 * Searches the handbook, reads a guide whose tabs and text follow each other, and returns to the
 * search. The log of requests on the backend shows what the page really asked for while the user
 * typed.
 */
import { expect, test } from 'vitest'
import { backend, createPhone } from './phone'

test('a user searches for a gecko in the handbook and reads how to feed it', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto('/pagesD/knowledge/category-list/category-list')
  await page.getByRole('tab', { name: '爬宠' }).click()
  await page.getByRole('heading', { name: /龟/ }).waitFor()

  // The app must not send a request for each typed character, only for the complete word.
  const search = page.getByPlaceholder('搜索品种...')
  // Types one character after another, as `fill` would set the whole word at once and could not
  // reveal extra requests.
  await search.pressSequentially('守宫')
  await page.getByText('2个结果').waitFor()
  const searchedNames = (await backend.callTestRoute('requests')).map(
    ({ query }: { query: { name?: string } }) => query.name,
  )
  // Requests without a name are dropped. A search for 守 alone would appear here as an additional
  // entry.
  expect(searchedNames.filter(Boolean)).toEqual(['守宫'])
  await page.getByRole('button', { name: /豹纹守宫/ }).click()

  await page.getByText('饲养指数').waitFor()
  const tab = page.getByRole('tab', { name: '喂食' })
  await tab.click()
  await page.getByText('每餐把虫裹上钙粉').waitFor()
  await expect.poll(() => tab.getAttribute('aria-selected')).toBe('true')
  // The wheel scrolls what lies under the pointer, so the pointer must first be on the text.
  await page.getByRole('heading', { name: '喂食' }).hover()
  await page.mouse.wheel(0, 5000)
  // Scrolling to the end must select the matching tab without a tap on it.
  await page.getByRole('tab', { name: '新手常犯的错', selected: true }).waitFor()

  await page.goBack()
  // Going back must keep the search and its results.
  await page.getByText('2个结果').waitFor()
  // "英短" is a short form for the British Shorthair.
  await search.fill('英短')
  await page.getByRole('button', { name: /英国短毛猫/ }).waitFor()

  await page.goto('/pagesD/knowledge/breed-detail/breed-detail?name=谁也不认识的鱼')
  await page.getByText('当前宠物暂无科普指南').waitFor()
})
