/*
 * Signs in the way a user does: with an SMS code, through WeChat, and in two windows of one phone.
 * The tests drive the pages by their visible labels, and turn to backend.callTestRoute for what
 * the screen does not offer, such as reading the code that was sent or changing a user's tokens.
 * Most waits are also the assertions: a text or URL that does not appear fails the test by
 * timeout.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { backend, createPhone } from './phone'

const SIGN_IN = '/pages/login/login'
const HOME = '**/pages/index/index'

/** Enters a mobile number, requests an SMS code and returns it. */
async function requestSmsCode(page: Page, mobile: string) {
  await page.getByPlaceholder('请输入手机号').fill(mobile)
  await page.getByRole('button', { name: '获取验证码' }).tap()
  // The countdown appears only after the tap, so the code is not looked up before it was
  // requested.
  await page.getByText('秒后重试').waitFor()
  const { code } = await backend.callTestRoute(`sms?mobile=${mobile}`)
  return code as string
}

test('a user gets an error for a wrong SMS code, and with the right one sees the page that needed the sign-in', async () => {
  const { page } = await createPhone()
  await page.goto(`${SIGN_IN}?redirect=${encodeURIComponent('/pagesF/message/message?tab=1')}`)
  await page.getByRole('checkbox').check()
  const code = await requestSmsCode(page, '13800000001')
  // The code must be wrong for certain: 0000 is entered, or 1111 if the real code happens to be
  // 0000.
  await page.getByPlaceholder('请输入4位验证码').fill(code === '0000' ? '1111' : '0000')
  // Names match as substrings by default, so without exact this would also match 微信登录.
  await page.getByRole('button', { name: '登录', exact: true }).tap()
  await page.getByText('验证码不正确').waitFor()
  await page.getByPlaceholder('请输入4位验证码').fill(code)
  await page.getByRole('button', { name: '登录', exact: true }).tap()
  await page.waitForURL('**/pagesF/message/message?tab=1')
})

test('a user signs in with WeChat, and has to enter a mobile number only the first time', async () => {
  const openWechat = async () => {
    const { page, phone } = await createPhone()
    // Init scripts run only in documents loaded afterwards, so this must come before goto. The
    // fixed code is what makes the second phone the same WeChat user as the first.
    await phone.addInitScript(() => {
      window.simulatedPhone = { wechat: { installed: true, code: 'the same person', error: '' } }
    })
    await page.goto(SIGN_IN)
    await page.getByRole('checkbox').check()
    await page.getByRole('button', { name: '微信登录' }).tap()
    return page
  }
  const page = await openWechat()
  await page.getByText('您的微信尚未绑定账号').waitFor()
  await page.getByPlaceholder('请输入4位验证码').fill(await requestSmsCode(page, '13700000003'))
  await page.getByRole('button', { name: '绑定并登录' }).tap()
  await page.waitForURL(HOME)
  const newPage = await openWechat()
  // No number is entered this time, so a second request to bind one would end in a timeout here.
  await newPage.waitForURL(HOME)
  expect(await newPage.evaluate(() => localStorage.getItem('is_logged_in'))).toBe('true')
})

test('a user with two windows stays signed in after the token expires, and is signed out in both at the same time', async () => {
  const { page, phone } = await createPhone({ signedInAs: '13800000001' })
  const otherPage = await phone.newPage()
  // Without revoke, both windows must still reach the user's name after loading. The later call
  // with revoke set to true must end the session instead.
  await backend.callTestRoute('tokens', { mobile: '13800000001' })
  await Promise.all([page, otherPage].map((window) => window.goto('/')))
  for (const window of [page, otherPage]) await window.getByText('小林').waitFor()

  await backend.callTestRoute('tokens', { mobile: '13800000001', revoke: true })
  await otherPage.evaluate(() => [window.simulatedPhone!.hideApp?.(), window.simulatedPhone!.showApp?.()])
  // The window that sends the next request opens the sign-in page. The other one then shows that nobody is signed in.
  const signInWindow = await Promise.race(
    [page, otherPage].map((window) => window.waitForURL(`**${SIGN_IN}`).then(() => window)),
  )
  await (signInWindow === page ? otherPage : page).getByText('未登录').waitFor()
})
