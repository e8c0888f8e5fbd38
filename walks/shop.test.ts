/*
 * Takes a guest from the search for a product through the cart to the order, with two sign-ins on
 * the way: one to fill the cart, and one after the session has ended. Both times, the app must
 * return to the same place with the user's choices or text intact. `signIn` serves both cases and
 * expects the sign-in form to be open already.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { backend, createButtonFinder, createPhone } from './phone'

async function signIn(page: Page) {
  const findButton = createButtonFinder(page)
  await page.getByPlaceholder('请输入手机号').fill('13800000003')
  await findButton('获取验证码').click()
  // The code can be read only after it has been sent, so this waits for the message first.
  await page.getByText('验证码已发送').waitFor()
  const { code } = await backend.callTestRoute('sms?mobile=13800000003')
  await page.getByPlaceholder('请输入4位验证码').fill(code)
  await page.getByRole('checkbox').check()
  await findButton('登录').click()
}

test('a guest chooses fish food, signs in to add it to the cart, and does not have to choose it again', async () => {
  const { page } = await createPhone()
  const findButton = createButtonFinder(page)
  await page.goto('/pages/profile/profile')
  await findButton('商城').click()
  await findButton('更多操作').click()
  await findButton('搜索').click()
  // The spaces around the word must not keep the search from finding the product.
  await page.getByRole('searchbox').fill(' 鱼粮 ')
  await page.keyboard.press('Enter')
  await findButton('热带鱼缓沉颗粒粮').click()

  await findButton('加入购物车').click()
  const sheet = page.getByRole('dialog')
  await sheet.getByRole('radio', { name: '2kg' }).click()
  // 2kg is not available in the combination selected so far. Choosing 中粒 as well resolves this.
  await sheet.getByText('没有这种组合，请换一种').waitFor()
  await sheet.getByRole('radio', { name: '中粒' }).click()
  // Raises the amount from 1 to 2, which must survive the sign-in.
  await sheet.getByRole('button', { name: '增加' }).click()
  await sheet.getByRole('button', { name: '加入购物车' }).click()

  await signIn(page)

  await sheet.getByText('¥219.00').waitFor()
  // The reply is lost, so the browser sends the request again. The cart must still contain the product only once.
  await backend.callTestRoute('next', { path: '/app-api/trade/cart/add', drop: 'answer' })
  await sheet.getByRole('button', { name: '加入购物车' }).click()
  await page.getByText('已添加到购物车').waitFor()
  await findButton('领券').click()
  await findButton('领取10元优惠券').click()
  await findButton('已领取10元优惠券').waitFor()
  await findButton('确定').click()
  await sheet.waitFor({ state: 'hidden' })

  await page.getByRole('button', { name: /^购物车/ }).click()
  await page.getByText('净含量: 2kg · 颗粒: 中粒').waitFor()
  // Two pieces at 219 make 438. If the repeated request counted too, the cart would show more.
  await page.getByText('¥438.00').waitFor()
  await page.getByText('已选2件商品').waitFor()

  await findButton('结算').click()
  // The pattern allows a single id, so it fails if the cart passes on several entries.
  await page.waitForURL(/order\?cartIds=\d+$/)
  expect(await page.evaluate(() => localStorage.cartCount)).toBe('2')

  // The session ends during the order. After signing in again, the user finds the order unchanged.
  await page.getByPlaceholder('选填').fill('放在门口')
  await backend.callTestRoute('tokens', { mobile: '13800000003', revoke: true })
  // Plays the app going to the background and coming back, after which the app must ask for a new
  // sign-in.
  await page.evaluate(() => [window.simulatedPhone!.hideApp?.(), window.simulatedPhone!.showApp?.()])
  await signIn(page)
  await page.waitForURL(/order\?cartIds=\d+$/)
  await page.getByText('￥438').first().waitFor()
  expect(await page.getByPlaceholder('选填').inputValue()).toBe('放在门口')
})
