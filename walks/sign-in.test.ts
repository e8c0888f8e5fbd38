import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { backend, takePhone } from './phone'

const SIGN_IN = '/pages/login/login'
const HOME = '**/pages/index/index'

/** Types a number, asks for its SMS code and types that. */
async function provePhone(page: Page, mobile: string) {
  await page.getByPlaceholder('请输入手机号').fill(mobile)
  await page.getByRole('button', { name: '获取验证码' }).tap()
  await page.getByText('秒后重试').waitFor()
  const { code } = await backend.control(`sms?mobile=${mobile}`)
  return code as string
}

test('a mistyped SMS code is said; the right one leads to the page that was asked for', async () => {
  const { page } = await takePhone()
  await page.goto(`${SIGN_IN}?redirect=${encodeURIComponent('/pagesF/message/message?tab=1')}`)
  await page.getByRole('checkbox').check()
  const code = await provePhone(page, '13800000001')
  await page.getByPlaceholder('请输入4位验证码').fill(code === '0000' ? '1111' : '0000')
  await page.getByRole('button', { name: '登录', exact: true }).tap()
  await page.getByText('验证码不正确').waitFor()
  await page.getByPlaceholder('请输入4位验证码').fill(code)
  await page.getByRole('button', { name: '登录', exact: true }).tap()
  await page.waitForURL('**/pagesF/message/message?tab=1')
})

test('a new WeChat user binds a number once and is in at once from then on', async () => {
  const openWechat = async () => {
    const { page, phone } = await takePhone()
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
  await page.getByPlaceholder('请输入4位验证码').fill(await provePhone(page, '13700000003'))
  await page.getByRole('button', { name: '绑定并登录' }).tap()
  await page.waitForURL(HOME)
  const again = await openWechat()
  await again.waitForURL(HOME)
  expect(await again.evaluate(() => localStorage.getItem('is_logged_in'))).toBe('true')
})

test('two windows with an ended token stay signed in, and a sign-out in one is one in the other', async () => {
  const { page, phone } = await takePhone({ signedInAs: '13800000001' })
  const other = await phone.newPage()
  await backend.control('tokens', { mobile: '13800000001' })
  await Promise.all([page, other].map((window) => window.goto('/')))
  for (const window of [page, other]) await window.getByText('小林').waitFor()

  await backend.control('tokens', { mobile: '13800000001', revoke: true })
  await other.evaluate(() => [window.simulatedPhone!.hide?.(), window.simulatedPhone!.show?.()])
  // Whichever asks first hears of it and leads to the sign-in.
  const told = await Promise.race([page, other].map((window) => window.waitForURL(`**${SIGN_IN}`).then(() => window)))
  await (told === page ? other : page).getByText('未登录').waitFor()
})
