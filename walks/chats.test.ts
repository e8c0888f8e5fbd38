import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { backend, takePhone } from './phone'

const XIAOLIN = '13800000001'
const CHATS = '/api/app-api/pet/chat/conversations'
const [CAT, FISH] = [3, 5]

const rows = (page: Page) => page.locator('main .chat, .scroll-area .chat')
const row = (page: Page, name: string) => rows(page).filter({ has: page.locator('strong', { hasText: name }) })
const say = (petId: number, text: string) => backend.control('chat', { mobile: XIAOLIN, say: { petId, text } })

async function choose(page: Page, name: string, action: string) {
  // The last menu may still be on its way out.
  await page.getByRole('button', { name: '取消', exact: true }).waitFor({ state: 'hidden' })
  await row(page, name).first().hover()
  await page.mouse.down()
  await page.getByRole('button', { name: action, exact: true }).waitFor()
  await page.mouse.up()
  await page.getByRole('button', { name: action, exact: true }).press('Enter')
}

test('the list knows who wrote last and what is unread, on every phone of its user and on no other', async () => {
  const { page } = await takePhone({ signedInAs: XIAOLIN })
  const { page: other } = await takePhone({ signedInAs: XIAOLIN })
  for (const one of [page, other]) {
    await one.goto('/pages/chatList/chatList')
    await row(one, '泡泡').first().waitFor()
  }
  await say(FISH, '水面上有一片叶子')
  await expect.poll(() => row(page, '泡泡').last().innerText()).toMatch(/水面上有一片叶子\s*1$/)
  // The pinned one stays above it.
  expect(await rows(page).locator('strong').first().innerText()).toBe('年糕')

  await page.getByText('水面上有一片叶子').click()
  await page.getByRole('textbox').fill('看见了吗')
  await expect.poll(() => row(other, '泡泡').last().innerText()).not.toMatch(/1$/)
  await say(FISH, '还在那里')
  await page.getByText('还在那里').waitFor()
  await page.goBack()
  await expect.poll(() => row(page, '泡泡').last().innerText()).toMatch(/\[草稿\] 看见了吗$/)

  // Somebody else signs in on the same phone.
  const { accessToken, userId } = await backend.signIn('13800000002')
  await page.evaluate(
    ([token, user]) => {
      localStorage.setItem('access_token', JSON.stringify(token))
      localStorage.setItem('user_id', JSON.stringify(user))
    },
    [accessToken, userId],
  )
  await page.reload()
  await page.getByText('暂无聊天').waitFor()
})

test('what the backend refuses has not happened; what it has agreed to stays', async () => {
  const { page } = await takePhone({ signedInAs: XIAOLIN })
  await page.goto('/pages/chatList/chatList')
  await row(page, '可乐').first().waitFor()
  await backend.control('next', { path: `${CHATS}/pin`, code: 400, msg: '现在不能置顶' })
  await choose(page, '可乐', '置顶')
  await page.getByText('现在不能置顶').waitFor()
  await choose(page, '可乐', '置顶')
  await page.getByText('已置顶').waitFor()
  const { page: other } = await takePhone({ signedInAs: XIAOLIN })
  await other.goto('/pages/chatList/chatList')
  await row(other, '可乐').first().waitFor()

  await backend.control('next', { path: `${CHATS}/2`, code: 1004001, msg: '稍后再删' })
  await choose(page, '可乐', '删除该聊天')
  await page.getByRole('button', { name: '删除', exact: true }).click()
  await page.getByText('稍后再删').waitFor()
  expect(await row(page, '可乐').count()).toBe(2)
  await page.getByRole('button', { name: '删除', exact: true }).click()
  await page.getByText('已删除').waitFor()
  await page.reload()
  await expect.poll(() => row(page, '可乐').count()).toBe(1)

  // The other phone has it pinned and hears of it when it looks.
  await row(other, '可乐').first().click()
  await other.getByText('这个聊天或它的宠物已删除').waitFor()
  await expect.poll(() => row(other, '可乐').count()).toBe(1)
  expect(new URL(other.url()).pathname).toBe('/pages/chatList/chatList')
})

test('a group is made once, however often one taps and whatever gets lost; its members can be met alone', async () => {
  const { page } = await takePhone({ signedInAs: XIAOLIN })
  await page.goto('/pages/chatList/chatList')
  await page.getByRole('button', { name: '添加', exact: true }).click()
  await page.getByRole('button', { name: '发起群聊' }).click()
  const pick = (name: string) => page.locator('.pet', { hasText: name }).click()
  await pick('泡泡')
  await page.getByRole('button', { name: '确定' }).dispatchEvent('click')
  await page.getByText('至少选择2个宠物').waitFor()
  await pick('年糕')

  const loseAnswer = async (call: Route) => {
    await call.fetch()
    await call.abort()
  }
  const isCreation = (url: URL) => url.pathname === CHATS
  await page.route(isCreation, loseAnswer, { times: 1 })
  await page.getByRole('button', { name: '确定' }).dblclick()
  await page.getByText('创建群聊失败').waitFor()
  await page.getByRole('button', { name: '确定' }).dblclick()
  await page.getByText('和泡泡、年糕说说话吧').waitFor()
  const { accessToken: token } = await backend.signIn(XIAOLIN)
  const chats = (await backend.call('/app-api/pet/chat/conversations', { token })).data
  expect(chats.filter(({ name }: { name: string }) => name === '泡泡、年糕')).toHaveLength(1)

  await page.getByRole('button', { name: '聊天信息' }).click()
  await page.getByText('2人').waitFor()
  await page.getByRole('listitem').getByRole('button', { name: '年糕' }).click()
  await page.getByText('那是上一顿。', { exact: true }).waitFor()
  // Back past the group to where it began: the page on which it was made is gone.
  await page.goBack()
  await page.getByRole('button', { name: '删除聊天' }).click()
  await page.getByRole('button', { name: '删除', exact: true }).click()
  await row(page, '年糕').first().waitFor()
  expect(await row(page, '泡泡、年糕').count()).toBe(0)
  await say(CAT, '饿')
  await expect.poll(() => row(page, '年糕').first().innerText()).toMatch(/饿/)
})
