import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { backend, takePhone } from './phone'

const SHARES = '/pagesB/user/family/family'
const SPACES = '/pagesD/space/my-space/my-space'
const OWNER = '13800000001'
const NEIGHBOUR = '13800000002'

// Two phones take their time on a busy computer.
vi.setConfig({ testTimeout: 120_000 })

const confirm = (page: Page, deed: string) =>
  page.getByRole('dialog').getByRole('button', { name: deed, exact: true }).click()

async function chooseTerms(page: Page, space: string, withheld: string) {
  await page.getByRole('radio', { name: space }).click()
  await page.getByRole('switch', { name: withheld }).click()
  await page.getByRole('radio', { name: '7天' }).click()
  await page.getByRole('button', { name: '下一步' }).click()
}

test('a neighbour looks after the tank for a week, without one of its devices, until the owner takes it back', async () => {
  const [{ page: owner }, { page: neighbour }] = [
    await takePhone({ signedInAs: OWNER }),
    await takePhone({ signedInAs: NEIGHBOUR }),
  ]
  await owner.goto(SHARES)
  await owner.getByRole('button', { name: '创建分享' }).first().click()
  await chooseTerms(owner, '客厅鱼缸', '繁殖缸管家')
  await owner.getByPlaceholder('请输入对方的手机号').fill(NEIGHBOUR)
  await owner.getByRole('button', { name: '确认分享' }).click()
  await owner.getByText('空间已成功分享给对方').waitFor()
  await confirm(owner, '确定')

  await neighbour.goto(`${SHARES}?tab=2`)
  const invitation = neighbour.getByRole('article', { name: '小林的邀请' })
  await invitation.getByRole('button', { name: '接受', exact: true }).click()
  await confirm(neighbour, '确定')
  await neighbour.getByText('已加入空间').waitFor()
  await neighbour.goto(SPACES)
  await neighbour.getByRole('tab', { name: '受邀' }).click()
  const tank = neighbour.getByRole('article', { name: '客厅鱼缸' })
  await tank.getByRole('button', { name: '查看详情' }).click()
  await neighbour.getByText('主缸管家').first().waitFor()
  expect(await neighbour.getByText('繁殖缸管家').count()).toBe(0)

  const share = owner.getByRole('article', { name: '客厅鱼缸' }).filter({ hasText: '阿满' })
  await share.getByRole('button', { name: '撤销' }).click()
  await confirm(owner, '撤销')
  await owner.getByText('已撤销分享').waitFor()
  await neighbour.getByText('对方可能已经停止分享').waitFor()
  await neighbour.getByRole('button', { name: '返回', exact: true }).click()
  await neighbour.waitForURL(`**${SPACES}`)
  await expect.poll(() => tank.count()).toBe(0)
})

test('somebody without an account opens the card, signs in and is back at the invitation', async () => {
  const { page: owner } = await takePhone({ signedInAs: OWNER })
  await owner.goto('/pagesE/share/create-share/create-share')
  await chooseTerms(owner, '客厅鱼缸', '检疫缸管家')
  await owner.getByRole('radio', { name: '微信分享' }).click()
  await owner.getByRole('button', { name: '确认分享' }).click()
  await owner.getByRole('button', { name: '分享给好友' }).click()
  const [card] = await owner.evaluate(() => window.simulatedPhone!.sentCards!)

  const { page: friend } = await takePhone()
  await friend.goto(new URL(card.webUrl).pathname + new URL(card.webUrl).search)
  await friend.getByRole('button', { name: '加入空间' }).click()
  await friend.getByPlaceholder('请输入手机号').fill('13877776666')
  await friend.getByRole('checkbox').check()
  await friend.getByRole('button', { name: '获取验证码' }).click()
  await friend.getByText('秒后重试').waitFor()
  const { code } = await backend.control('sms?mobile=13877776666')
  await friend.getByPlaceholder('请输入4位验证码').fill(code)
  await friend.getByRole('button', { name: '登录', exact: true }).click()
  await friend.waitForURL('**/share-receive?shareCode=*')
  await friend.getByRole('button', { name: '加入空间' }).click()
  await confirm(friend, '确定')
  await friend.waitForURL('**/pages/index/index')
  await friend.getByText('客厅鱼缸').waitFor()
})
