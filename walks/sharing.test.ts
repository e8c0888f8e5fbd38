/*
 * Shares a tank in two ways: with a registered user by mobile number, and through a WeChat card
 * with someone who signs in on the way. Each person has a separate browser context, so their
 * sign-ins do not mix, and the phones meet only in the backend. Both tests choose what to share
 * with `chooseShareOptions` and then pick the way of sending themselves.
 */
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { backend, createPhone } from './phone'

const SHARES = '/pagesB/user/family/family'
const SPACES = '/pagesD/space/my-space/my-space'
const OWNER = '13800000001'
const RECIPIENT = '13800000002'

// Tests with two phones take longer on a busy computer.
vi.setConfig({ testTimeout: 120_000 })

/**
 * Searches only the dialog, because the page behind it may have a button with the same name, such
 * as 撤销.
 */
const clickDialogButton = (page: Page, buttonName: string) =>
  page.getByRole('dialog').getByRole('button', { name: buttonName, exact: true }).click()

/**
 * Expects the first step of the share form to be open, and leaves it at the next step. The click
 * on the switch toggles it, so it excludes the device only if the device was included before.
 */
async function chooseShareOptions(page: Page, space: string, excludedDevice: string) {
  await page.getByRole('radio', { name: space }).click()
  await page.getByRole('switch', { name: excludedDevice }).click()
  await page.getByRole('radio', { name: '7天' }).click()
  await page.getByRole('button', { name: '下一步' }).click()
}

test('an owner shares a tank for a week, but without one of its devices; the recipient uses it until the owner ends it', async () => {
  const [{ page: owner }, { page: recipient }] = [
    await createPhone({ signedInAs: OWNER }),
    await createPhone({ signedInAs: RECIPIENT }),
  ]
  await owner.goto(SHARES)
  await owner.getByRole('button', { name: '创建分享' }).first().click()
  await chooseShareOptions(owner, '客厅鱼缸', '繁殖缸管家')
  await owner.getByPlaceholder('请输入对方的手机号').fill(RECIPIENT)
  await owner.getByRole('button', { name: '确认分享' }).click()
  await owner.getByText('空间已成功分享给对方').waitFor()
  await clickDialogButton(owner, '确定')

  await recipient.goto(`${SHARES}?tab=2`)
  const invitation = recipient.getByRole('article', { name: '小林的邀请' })
  await invitation.getByRole('button', { name: '接受', exact: true }).click()
  await clickDialogButton(recipient, '确定')
  await recipient.getByText('已加入空间').waitFor()
  await recipient.goto(SPACES)
  await recipient.getByRole('tab', { name: '受邀' }).click()
  const tank = recipient.getByRole('article', { name: '客厅鱼缸' })
  await tank.getByRole('button', { name: '查看详情' }).click()
  await recipient.getByText('主缸管家').first().waitFor()
  // The device that is shared has appeared by now, so a count of 0 means that the other one was
  // left out and not that the list is still loading.
  expect(await recipient.getByText('繁殖缸管家').count()).toBe(0)

  // The owner may share the same tank with several people, so the recipient's name selects the
  // right entry.
  const share = owner.getByRole('article', { name: '客厅鱼缸' }).filter({ hasText: '阿满' })
  await share.getByRole('button', { name: '撤销' }).click()
  await clickDialogButton(owner, '撤销')
  await owner.getByText('已撤销分享').waitFor()
  // Nothing reloads or touches the recipient's phone here. Its open page has to notice by itself
  // that the share has ended.
  await recipient.getByText('对方可能已经停止分享').waitFor()
  await recipient.getByRole('button', { name: '返回', exact: true }).click()
  await recipient.waitForURL(`**${SPACES}`)
  // This locator dates from before the share ended and is evaluated again. Polling gives the list
  // time to drop the tank.
  await expect.poll(() => tank.count()).toBe(0)
})

test('a friend without an account opens a shared WeChat card, signs in, returns to the invitation and accepts it', async () => {
  const { page: owner } = await createPhone({ signedInAs: OWNER })
  await owner.goto('/pagesE/share/create-share/create-share')
  await chooseShareOptions(owner, '客厅鱼缸', '检疫缸管家')
  await owner.getByRole('radio', { name: '微信分享' }).click()
  await owner.getByRole('button', { name: '确认分享' }).click()
  await owner.getByRole('button', { name: '分享给好友' }).click()
  // The simulated phone keeps the cards that the app sends, so the test can read the link without
  // WeChat.
  const [card] = await owner.evaluate(() => window.simulatedPhone!.sentCards!)

  const { page: friend } = await createPhone()
  // Keeps only the path and the query, so that the link opens on the test's own backend, whatever
  // host the card names.
  await friend.goto(new URL(card.webUrl).pathname + new URL(card.webUrl).search)
  await friend.getByRole('button', { name: '加入空间' }).click()
  await friend.getByPlaceholder('请输入手机号').fill('13877776666')
  await friend.getByRole('checkbox').check()
  await friend.getByRole('button', { name: '获取验证码' }).click()
  // The countdown shows that the code was requested. Reading it earlier could come before it
  // exists.
  await friend.getByText('秒后重试').waitFor()
  const { code } = await backend.callTestRoute('sms?mobile=13877776666')
  await friend.getByPlaceholder('请输入4位验证码').fill(code)
  await friend.getByRole('button', { name: '登录', exact: true }).click()
  // The first tap on 加入空间 only led to the sign-in. The share code must still be in the address
  // afterwards, and the friend has to tap again to join.
  await friend.waitForURL('**/share-receive?shareCode=*')
  await friend.getByRole('button', { name: '加入空间' }).click()
  await clickDialogButton(friend, '确定')
  await friend.waitForURL('**/pages/index/index')
  await friend.getByText('客厅鱼缸').waitFor()
})
