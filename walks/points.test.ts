/*
 * Follows a user's points from the daily check-in through the list of entries to an exchange in
 * the shop. The balances build on each other, so the steps must keep their order.
 */
import { test } from 'vitest'
import { backend, createPhone } from './phone'

test('a user checks in for the day, sees the points in the list, and exchanges points for a product', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  // The same text may appear in several places, and waiting for a locator with several matches
  // would throw without `first()`.
  const waitForText = (text: string) => page.getByText(text).first().waitFor()

  await page.goto('/pagesB/user/points/points')
  await waitForText('已连续签到 6 天·累计签到 42 天')
  await backend.callTestRoute('next', {
    path: '/app-api/member/sign-in/record/create',
    code: 1004,
    msg: '系统正在结算积分',
  })
  await page.getByRole('button', { name: '立即签到' }).click()
  await waitForText('系统正在结算积分')
  // The failed attempt must not count, and the double click must count once: 1280 + 30 = 1310, not
  // 1340.
  await page.getByRole('button', { name: '立即签到' }).dblclick()
  await waitForText('恭喜你获得 30 积分！已连续签到 7 天')
  await page.getByRole('button', { name: '太棒了' }).click()
  await page.getByText('1310').waitFor()

  await page.getByRole('button', { name: '积分明细' }).click()
  const firstEntry = page.getByRole('listitem').first()
  await firstEntry.getByText('+30').waitFor()
  await page.getByRole('tab', { name: '支出' }).click()
  // The locator is evaluated again after the change of tab. This expense is older than the
  // exchange below.
  await firstEntry.getByText('-300').waitFor()
  await page.goBack()

  await page.getByRole('button', { name: '积分商城' }).click()
  await page.getByRole('button', { name: '冻干零食罐' }).click()
  await page.getByRole('button', { name: '立即兑换' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await waitForText('恭喜您成功兑换「冻干零食罐」！')
  await page.getByRole('button', { name: '好的' }).click()
  // The product costs 300 points: 1310 - 300 = 1010.
  await page.getByText('可用积分1010').waitFor()
})
