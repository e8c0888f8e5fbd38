/*
 * Walks through the community pages as guests, authors and readers, from a post and its comments
 * to events, questions and followed users. Each test opens its own phones, acts through visible
 * buttons and waits for the message that confirms a step before it takes the next one. Where two
 * people are involved, each has a phone of their own, and the backend carries the change from one
 * to the other.
 */
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { backend, createButtonFinder, waitToAvoidDoubleTap, createPhone } from './phone'

// Gives each test in this file up to two minutes.
vi.setConfig({ testTimeout: 120_000 })

const POST = '/pagesE/community/detail?id=21'
/**
 * Looks only inside the dialog, so a button with the same name on the page behind it cannot be
 * hit.
 */
const clickDialogButton = (page: Page, buttonName: string) =>
  page.getByRole('dialog').getByRole('button', { name: buttonName, exact: true }).click()

test('a guest wants to comment on a post, signs in, returns to the post, comments and gets a reply', async () => {
  const { page: guest } = await createPhone()
  await guest.goto(POST)
  await guest.getByText('红蝴蝶。先看水温').waitFor()
  await guest.getByRole('button', { name: '说点什么...' }).click()
  await guest.getByPlaceholder('请输入手机号').fill('13877775555')
  await guest.getByRole('checkbox').check()
  await guest.getByRole('button', { name: '获取验证码' }).click()
  // The countdown shows that the code was requested. Only after that can the test route below
  // return it.
  await guest.getByText('秒后重试').waitFor()
  const { code } = await backend.callTestRoute('sms?mobile=13877775555')
  await guest.getByPlaceholder('请输入4位验证码').fill(code)
  await guest.getByRole('button', { name: '登录', exact: true }).click()
  // Signing in must lead back to the post where the guest wanted to comment.
  await guest.waitForURL(`**${POST}`)

  await guest.getByRole('button', { name: '说点什么...' }).click()
  await guest.getByRole('textbox', { name: '评论' }).fill('灯是几瓦的？')
  // The reply is lost, so the browser sends the request again. The comment must still appear only once.
  await backend.callTestRoute('next', { path: '/app-api/community/comment/add', drop: 'answer' })
  await guest.getByRole('button', { name: '发送' }).click()
  await guest.getByText('评论成功').waitFor()

  const { page: author } = await createPhone({ signedInAs: '13800000011' })
  await author.goto(POST)
  // A tap on a comment opens the text field for a reply to it.
  await author.getByText('灯是几瓦的？').click()
  await author.getByRole('textbox').fill('二十四瓦')
  await author.getByRole('button', { name: '发送' }).click()
  await author.getByText('回复成功').waitFor()

  await guest.reload()
  await guest.getByText('二十四瓦').waitFor()
  // The page was reloaded, so this counts the comments that the backend has stored. A request that
  // was handled twice would give 2.
  expect(await guest.getByText('灯是几瓦的？').count()).toBe(1)
})

test('a guest taps "社区" (community) and sees posts', async () => {
  const { page } = await createPhone()
  await page.goto('/pages/profile/profile')
  // `tap` sends touch events and throws an error in a browser context without touch support.
  await page.getByRole('button', { name: '社区' }).tap()
  await page.waitForURL('**/pagesE/community/search-result?keyword=*')
})

test('two users register for an event with one free place, and the second one learns that it is full', async () => {
  const phones = [await createPhone({ signedInAs: '13800000001' }), await createPhone({ signedInAs: '13800000002' })]
  const pages = phones.map(({ page }) => page) as [Page, Page]
  // Both users open the dialog before either confirms. The second one therefore confirms while
  // their page still offers the place that the first one takes.
  for (const page of pages) {
    await page.goto('/pagesE/community/activity-detail?id=305')
    await page.getByRole('button', { name: '立即报名' }).click()
  }
  await clickDialogButton(pages[0], '确定')
  await pages[0].getByText('报名成功').waitFor()
  await clickDialogButton(pages[1], '确定')
  await pages[1].getByRole('alert').getByText('活动已满员').waitFor()
  // The refusal leaves the dialog open, so it has to be closed before the page is checked.
  await clickDialogButton(pages[1], '取消')
  // The number of participants on the second phone must now include the first user, with all 200
  // places taken.
  await pages[1].getByText('200/200人').waitFor()
})

test('the author of a question accepts an answer, which closes the question', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto('/pagesE/community/question-detail?id=102')
  // Picks the answer by a text in its article, because other answers can have the same button.
  await page.getByRole('article').filter({ hasText: '周医生看异宠' }).getByRole('button', { name: '采纳' }).click()
  await clickDialogButton(page, '确定')
  await page.getByRole('heading', { name: '最佳答案' }).waitFor()
  await page.getByRole('button', { name: '问题已解决，无法回答' }).waitFor()
})

test('a user finds a post, follows its author, and stops following them in the list of followed users', async () => {
  const { page } = await createPhone({ signedInAs: '13800000002' })
  await page.goto('/pagesE/community/search')
  await page.getByPlaceholder('搜索帖子、用户').fill('准时上岸')
  await page.getByRole('button', { name: '搜索', exact: true }).click()
  await page.getByRole('button', { name: '每天十点，它准时上岸晒太阳' }).click()
  await page.getByRole('button', { name: '老顾养鱼四十年' }).first().click()
  await page.getByText('不急，水养好了鱼自然好').waitFor()
  const findButton = createButtonFinder(page)
  // The user already follows the author at the start. The first tap therefore ends that, and the
  // second one follows the author again.
  await findButton('已关注').click()
  await waitToAvoidDoubleTap(page)
  await findButton('关注').click()
  await page.getByText('关注成功').waitFor()

  await page.goto('/pagesB/user/profile/user-profile')
  await page.getByRole('button', { name: /关注$/ }).click()
  const row = page.getByRole('listitem').filter({ hasText: '老顾养鱼四十年' })
  await row.getByRole('button', { name: '取消关注' }).click()
  await clickDialogButton(page, '确定')
  await page.getByText('共关注了 4 个用户').waitFor()
  // After the reload the number comes from a fresh start of the page, so the change must have been
  // saved and not just shown.
  await page.reload()
  await page.getByText('共关注了 4 个用户').waitFor()
  expect(await row.count()).toBe(0)
})
