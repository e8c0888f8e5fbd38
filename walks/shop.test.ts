import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { backend, buttonInFront, takePhone } from './phone'

async function signIn(page: Page) {
  const button = buttonInFront(page)
  await page.getByPlaceholder('请输入手机号').fill('13800000003')
  await button('获取验证码').click()
  await page.getByText('验证码已发送').waitFor()
  const { code } = await backend.control('sms?mobile=13800000003')
  await page.getByPlaceholder('请输入4位验证码').fill(code)
  await page.getByRole('checkbox').check()
  await button('登录').click()
}

test('a guest looks for fish food, signs in on the way to the cart and finds the choice as it was', async () => {
  const { page } = await takePhone()
  const button = buttonInFront(page)
  await page.goto('/pages/profile/profile')
  await button('商城').click()
  await button('更多操作').click()
  await button('搜索').click()
  await page.getByRole('searchbox').fill(' 鱼粮 ')
  await page.keyboard.press('Enter')
  await button('热带鱼缓沉颗粒粮').click()

  await button('加入购物车').click()
  const sheet = page.getByRole('dialog')
  await sheet.getByRole('radio', { name: '2kg' }).click()
  await sheet.getByText('没有这种组合，请换一种').waitFor()
  await sheet.getByRole('radio', { name: '中粒' }).click()
  await sheet.getByRole('button', { name: '增加' }).click()
  await sheet.getByRole('button', { name: '加入购物车' }).click()

  await signIn(page)

  await sheet.getByText('¥219.00').waitFor()
  // The answer is lost, and the user taps once more.
  await backend.control('next', { path: '/app-api/trade/cart/add', drop: 'answer' })
  await sheet.getByRole('button', { name: '加入购物车' }).click()
  await page.getByText('已添加到购物车').waitFor()
  await button('领券').click()
  await button('领取10元优惠券').click()
  await button('已领取10元优惠券').waitFor()
  await button('确定').click()
  await sheet.waitFor({ state: 'hidden' })

  await page.getByRole('button', { name: /^购物车/ }).click()
  await page.getByText('净含量: 2kg · 颗粒: 中粒').waitFor()
  await page.getByText('¥438.00').waitFor()
  await page.getByText('已选2件商品').waitFor()

  await button('结算').click()
  await page.waitForURL(/order\?cartIds=\d+$/)
  expect(await page.evaluate(() => localStorage.cartCount)).toBe('2')

  // Whoever has to sign in again on the way comes back to the order as it was.
  await page.getByPlaceholder('选填').fill('放在门口')
  await backend.control('tokens', { mobile: '13800000003', revoke: true })
  await page.evaluate(() => [window.simulatedPhone!.hide?.(), window.simulatedPhone!.show?.()])
  await signIn(page)
  await page.waitForURL(/order\?cartIds=\d+$/)
  await page.getByText('￥438').first().waitFor()
  expect(await page.getByPlaceholder('选填').inputValue()).toBe('放在门口')
})
