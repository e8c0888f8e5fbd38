import { expect, test } from 'vitest'
import { backend, createPhone } from './phone'

const MINE = '/pages/profile/profile'
const SIGN_IN = '/pages/login/login'
const readSmsCode = async (mobile: string) => (await backend.callTestRoute(`sms?mobile=${mobile}`)).code

test('a user changes their name and mobile number, and signs in with the new number', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto(MINE)
  await page.getByRole('button', { name: '设置' }).click()

  await page.getByRole('button', { name: '昵称' }).click()
  await backend.callTestRoute('next', { path: '/app-api/member/user/update', code: 1004, msg: '昵称已被使用' })
  await page.getByRole('textbox').fill('林小满')
  await page.getByRole('button', { name: '保存' }).click()
  await page.getByText('昵称已被使用').waitFor()
  await page.getByRole('button', { name: '保存' }).click()
  await page.getByText('保存成功').waitFor()
  await page.goBack()
  await page.getByRole('heading', { name: '林小满' }).waitFor()
  // Waits until the previous page has disappeared.
  await page.getByRole('button', { name: '手机号' }).waitFor({ state: 'hidden' })

  await page.getByRole('button', { name: '设置' }).click()
  await page.getByRole('button', { name: '手机号' }).click()
  const dialog = page.getByRole('dialog', { name: '修改手机号' })
  const sendButton = dialog.getByRole('button', { name: '发送验证码' })
  await sendButton.first().dblclick()
  await dialog.getByText('秒后重试').waitFor()
  await dialog.getByRole('textbox', { name: '原手机验证码' }).fill(await readSmsCode('13800000001'))
  await dialog.getByRole('textbox', { name: '新手机号' }).fill('13800000009')
  await sendButton.click()
  await expect.poll(() => readSmsCode('13800000009')).toBeTruthy()
  await dialog.getByRole('textbox', { name: '新手机验证码' }).fill(await readSmsCode('13800000009'))
  await dialog.getByRole('button', { name: '确认修改' }).click()
  await page.waitForURL(`**${SIGN_IN}`)
  expect((await backend.signIn('13800000009')).userId).toBe(1)
})

test('a user deletes their account, which also deletes their drafts and spaces', async () => {
  const { page } = await createPhone({ signedInAs: '13800000002' })
  const { userId } = await backend.signIn('13800000002')
  await page.goto('/pagesB/user/feedback/create-feedback')
  await page.getByRole('textbox', { name: '问题描述' }).fill('我想说的是')
  const readStorage = () => page.evaluate(() => JSON.stringify({ ...localStorage }))
  expect(await readStorage()).toContain('我想说的是')
  await page.goto(MINE)
  await page.getByRole('button', { name: '设置' }).click()
  await page.getByRole('button', { name: '注销账号' }).click()
  await page.getByRole('button', { name: '确认注销' }).click()
  const confirmButton = page.getByRole('dialog').getByRole('button', { name: '确认注销' })
  await backend.callTestRoute('next', { path: '/app-api/member/user/delete', code: 1004, msg: '还有未完成的订单' })
  await confirmButton.click()
  await page.getByText('还有未完成的订单').waitFor()
  await confirmButton.click()
  await page.getByText('账号已成功注销').waitFor()
  await page.waitForURL(`**${SIGN_IN}`)
  expect(await readStorage()).not.toContain('我想说的是')

  const newLogin = await backend.signIn('13800000002')
  expect(newLogin.userId).not.toBe(userId)
  const spaces = await backend.call('/app-api/pet/space/page', { token: newLogin.accessToken })
  expect(spaces.data.total).toBe(0)
})

test('a guest reads the privacy agreement, checks for updates and opens the official registration of the app', async () => {
  const { page, phone } = await createPhone()
  await phone.route('https://beian.miit.gov.cn/**', (route) =>
    route.fulfill({
      contentType: 'text/html; charset=utf-8',
      body: `<script>parent.postMessage([{ __type: 'title', title: '备案查询' }], '*')</script><a href="/next">查询</a>`,
    }),
  )
  await page.goto(MINE)
  await page.getByRole('button', { name: '设置' }).click()
  await page.getByRole('button', { name: '隐私条款' }).click()
  await page.getByText('我们收集哪些信息').waitFor()
  await page.goBack()

  await page.getByRole('button', { name: '关于我们' }).click()
  await backend.callTestRoute('next', { path: '/app-api/pet/app-version/latest', code: 400, msg: '参数错误' })
  await page.getByRole('button', { name: '检查更新' }).click()
  await page.getByText('检查更新失败，请重试').waitFor()
  await backend.callTestRoute('version', { versionCode: 101, versionName: '1.1.0' })
  await page.getByRole('button', { name: '检查更新' }).click()
  await page.getByRole('dialog', { name: '发现新版本 1.1.0' }).getByRole('button', { name: '暂不更新' }).click()

  await page.getByRole('button', { name: 'ICP' }).click()
  await page.getByRole('heading', { name: '备案查询' }).waitFor()
  await page.frameLocator('iframe').getByRole('link').click()
  await page.frameLocator('iframe').getByRole('link').waitFor()
  const browserPage = phone.waitForEvent('page')
  await page.getByRole('button', { name: '在浏览器中打开' }).click()
  expect((await browserPage).url()).toContain('beian.miit.gov.cn')
  await page.getByRole('button', { name: '返回' }).click()
  await page.waitForURL('**/pagesB/user/about/about')
  await page.goBack()
  await page.waitForURL('**/pagesB/user/settings/settings')
})

test('a user sees a web page from the app’s own host inside the app', async () => {
  const { page } = await createPhone()
  await page.goto(`/pagesB/webview/webview?url=${encodeURIComponent('/agreement-view.html')}`)
  await page.frameLocator('iframe').getByRole('heading', { name: '用户服务协议' }).waitFor()
})
