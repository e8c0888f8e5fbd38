/*
 * Plays a user's chats on one or two browser pages and compares the chat list with what the
 * backend was told to do. Test routes of the backend send messages from pets or make the next
 * request to a path fail, and the tests then wait for the effect in the rows that `findChatRow`
 * finds. Updates reach a page some time after their cause, so changing rows are polled, and a
 * direct `expect` stands only after such a wait.
 */
import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { backend, createPhone } from './phone'

const XIAOLIN = '13800000001'
const CHATS = '/api/app-api/pet/chat/conversations'
/**
 * Pet ids: a message from 3 shows up in the chat 年糕 and one from 5 in 泡泡.
 */
const [CAT, FISH] = [3, 5]

const findChatRows = (page: Page) => page.locator('main .chat, .scroll-area .chat')
/**
 * `hasText` also matches a part of a name, so 年糕 finds the group 泡泡、年糕 as well. Callers therefore
 * pick a match with `first()` or `last()`, or count the matches.
 */
const findChatRow = (page: Page, name: string) =>
  findChatRows(page).filter({ has: page.locator('strong', { hasText: name }) })
const sendPetMessage = (petId: number, text: string) =>
  backend.callTestRoute('chat', { mobile: XIAOLIN, say: { petId, text } })

/**
 * Keeps the mouse button down until the menu item appears, so the long press lasts as long as the
 * app needs. The item is then chosen with the keyboard.
 */
async function chooseMenuItem(page: Page, name: string, action: string) {
  // Waits until the previous menu has closed, because it has buttons with the same names.
  await page.getByRole('button', { name: '取消', exact: true }).waitFor({ state: 'hidden' })
  await findChatRow(page, name).first().hover()
  // Presses where `hover` left the pointer, so the hover must come first.
  await page.mouse.down()
  await page.getByRole('button', { name: action, exact: true }).waitFor()
  await page.mouse.up()
  await page.getByRole('button', { name: action, exact: true }).press('Enter')
}

test('a user sees the latest and the unread messages of each chat on all their phones, but another user does not', async () => {
  const { page } = await createPhone({ signedInAs: XIAOLIN })
  const { page: otherPage } = await createPhone({ signedInAs: XIAOLIN })
  // Both phones show the list before the message is sent, so the checks below see open pages
  // change without a reload.
  for (const currentPage of [page, otherPage]) {
    await currentPage.goto('/pages/chatList/chatList')
    await findChatRow(currentPage, '泡泡').first().waitFor()
  }
  await sendPetMessage(FISH, '水面上有一片叶子')
  // The row must end with the message and an unread count of exactly 1; a count of 11 would not
  // match.
  await expect.poll(() => findChatRow(page, '泡泡').last().innerText()).toMatch(/水面上有一片叶子\s*1$/)
  // The pinned chat stays above the one with the latest message.
  expect(await findChatRows(page).locator('strong').first().innerText()).toBe('年糕')

  await page.getByText('水面上有一片叶子').click()
  await page.getByRole('textbox').fill('看见了吗')
  // Reading the chat on one phone must also clear the count on the other.
  await expect.poll(() => findChatRow(otherPage, '泡泡').last().innerText()).not.toMatch(/1$/)
  await sendPetMessage(FISH, '还在那里')
  await page.getByText('还在那里').waitFor()
  await page.goBack()
  // The draft takes the place of the last message. The pattern ends there, so a count for the
  // message that was read in the open chat would fail it.
  await expect.poll(() => findChatRow(page, '泡泡').last().innerText()).toMatch(/\[草稿\] 看见了吗$/)

  // Another user signs in on the same phone.
  const { accessToken, userId } = await backend.signIn('13800000002')
  // The function runs in the browser and cannot see variables of the test, so the values are
  // passed as an argument. The reload below makes the app start with them.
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

test('a user pins and deletes a chat, gets an error for the first attempt, and sees the result on another phone', async () => {
  const { page } = await createPhone({ signedInAs: XIAOLIN })
  await page.goto('/pages/chatList/chatList')
  await findChatRow(page, '可乐').first().waitFor()
  // Only the next request to this path is rejected, so the same choice succeeds the second time.
  await backend.callTestRoute('next', { path: `${CHATS}/pin`, code: 400, msg: '现在不能置顶' })
  await chooseMenuItem(page, '可乐', '置顶')
  await page.getByText('现在不能置顶').waitFor()
  await chooseMenuItem(page, '可乐', '置顶')
  await page.getByText('已置顶').waitFor()
  const { page: otherPage } = await createPhone({ signedInAs: XIAOLIN })
  await otherPage.goto('/pages/chatList/chatList')
  await findChatRow(otherPage, '可乐').first().waitFor()

  await backend.callTestRoute('next', { path: `${CHATS}/2`, code: 1004001, msg: '稍后再删' })
  await chooseMenuItem(page, '可乐', '删除该聊天')
  await page.getByRole('button', { name: '删除', exact: true }).click()
  await page.getByText('稍后再删').waitFor()
  // The rejected deletion leaves both rows in place and the dialog open, so the next tap on 删除
  // tries again without the menu.
  expect(await findChatRow(page, '可乐').count()).toBe(2)
  await page.getByRole('button', { name: '删除', exact: true }).click()
  await page.getByText('已删除').waitFor()
  await page.reload()
  await expect.poll(() => findChatRow(page, '可乐').count()).toBe(1)

  // The other phone still shows the deleted chat. It removes the chat when the user opens it.
  await findChatRow(otherPage, '可乐').first().click()
  await otherPage.getByText('这个聊天或它的宠物已删除').waitFor()
  await expect.poll(() => findChatRow(otherPage, '可乐').count()).toBe(1)
  expect(new URL(otherPage.url()).pathname).toBe('/pages/chatList/chatList')
})

test('a user creates only one group chat, despite double taps and a lost reply, and chats with one of its members', async () => {
  const { page } = await createPhone({ signedInAs: XIAOLIN })
  await page.goto('/pages/chatList/chatList')
  await page.getByRole('button', { name: '添加', exact: true }).click()
  await page.getByRole('button', { name: '发起群聊' }).click()
  const selectPet = (name: string) => page.locator('.pet', { hasText: name }).click()
  await selectPet('泡泡')
  // `dispatchEvent` skips Playwright's check that the button is enabled, so the tap arrives even
  // while too few pets are selected.
  await page.getByRole('button', { name: '确定' }).dispatchEvent('click')
  await page.getByText('至少选择2个宠物').waitFor()
  await selectPet('年糕')

  // `fetch` lets the backend handle the request, and `abort` then shows the page a network error.
  // The group exists although the page believes that creating it failed.
  const loseReply = async (route: Route) => {
    await route.fetch()
    await route.abort()
  }
  const isCreation = (url: URL) => url.pathname === CHATS
  await page.route(isCreation, loseReply, { times: 1 })
  await page.getByRole('button', { name: '确定' }).dblclick()
  await page.getByText('创建群聊失败').waitFor()
  await page.getByRole('button', { name: '确定' }).dblclick()
  await page.getByText('和泡泡、年糕说说话吧').waitFor()
  const { accessToken: token } = await backend.signIn(XIAOLIN)
  // Asks the backend, because the page alone could hide a second group. The names are compared as
  // a whole, so the chat with 年糕 alone is not counted.
  const chats = (await backend.call('/app-api/pet/chat/conversations', { token })).data
  expect(chats.filter(({ name }: { name: string }) => name === '泡泡、年糕')).toHaveLength(1)

  await page.getByRole('button', { name: '聊天信息' }).click()
  await page.getByText('2人').waitFor()
  await page.getByRole('listitem').getByRole('button', { name: '年糕' }).click()
  await page.getByText('那是上一顿。', { exact: true }).waitFor()
  // The page for new groups has closed, so "back" returns to the chat and not to that page.
  await page.goBack()
  await page.getByRole('button', { name: '删除聊天' }).click()
  await page.getByRole('button', { name: '删除', exact: true }).click()
  await findChatRow(page, '年糕').first().waitFor()
  // `count` does not wait, so the line above first makes sure that the list is there.
  expect(await findChatRow(page, '泡泡、年糕').count()).toBe(0)
  await sendPetMessage(CAT, '饿')
  await expect.poll(() => findChatRow(page, '年糕').first().innerText()).toMatch(/饿/)
})
