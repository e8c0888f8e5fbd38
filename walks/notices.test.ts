/*
 * Reads notices one by one and all at once, and follows a notice to the post it is about. The
 * backend is told beforehand to delay one request and to refuse another, which shows how the page
 * copes with both. Unread notices are visible in two places: the number in the tab and the images
 * named 未读.
 */
import { expect, test } from 'vitest'
import { backend, waitToAvoidDoubleTap, createPhone } from './phone'

test('a user reads a notice and then marks all as read', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto('/pagesF/message/message')
  const systemTab = page.getByRole('tab', { name: /系统通知/ })
  await expect.poll(() => systemTab.textContent()).toContain('3')

  // The text appears at once, although the request that marks the notice as read is slow.
  await backend.callTestRoute('next', { path: '/app-api/system/notify-message/update-read', delay: 1000 })
  await page.getByRole('button', { name: /阳台补光灯已离线/ }).click()
  // The limit of 900 ms is below the delay of 1000 ms, so this fails if the dialog waits for the
  // request.
  await page.getByRole('dialog').getByText('请检查设备电源').waitFor({ timeout: 900 })
  await page.getByRole('button', { name: '知道了' }).click()
  await expect.poll(() => systemTab.textContent()).toContain('2')

  await backend.callTestRoute('next', {
    path: '/app-api/system/notify-message/update-all-read',
    code: 1004,
    msg: '稍后再试',
  })
  await page.getByRole('button', { name: '全部已读' }).click()
  await page.getByText('稍后再试').waitFor()
  // One of the three notices has been read, and the refused request must not change the other two.
  expect(await page.getByRole('img', { name: '未读' }).count()).toBe(2)
  await waitToAvoidDoubleTap(page)
  await page.getByRole('button', { name: '全部已读' }).click()
  await page.getByText('已全部已读').waitFor()
  await expect.poll(() => page.getByRole('img', { name: '未读' }).count()).toBe(0)
  await page.getByRole('tab', { name: '通知公告' }).click()
  await page.getByText('暂无通知公告').waitFor()
})

test('a user taps a notice about a comment and sees the post with the comment', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  const { accessToken: token } = await backend.signIn('13800000002')
  await backend.call('/app-api/community/comment/add', { token, body: { postId: 24, content: '这个角度真好' } })
  await page.goto('/pagesF/message/message')
  // The double click must open the post only once. Otherwise the single step back below would end
  // at a second copy of the post instead of the list.
  await page.getByRole('button', { name: /这个角度真好/ }).dblclick()
  await page.getByText('这个角度真好').last().waitFor()
  await page.waitForURL(/community\/detail\?id=24/)
  await page.goBack()
  await expect.poll(() => page.getByRole('button', { name: /这个角度真好/ }).innerHTML()).not.toContain('未读')
})
