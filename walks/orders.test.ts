import { expect, test } from 'vitest'
import { backend, buttonInFront, look, takePhone } from './phone'

test('what lies in the cart goes to another address, with a coupon, and is paid at the second try', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  const button = buttonInFront(page)
  await page.goto('/pages/profile/profile')
  await button('购物车').click()
  await button('结算').click()
  await page.getByPlaceholder('选填').fill('送给外婆')
  await page.goBack()
  await button('结算').click()
  // Whoever went back has given that order up.
  expect(await page.getByPlaceholder('选填').last().inputValue()).toBe('')

  await button(/翠苑街道青荷苑/).click()
  await button('编辑林建国').click()
  await page.getByText('内蒙古自治区 通辽市 科尔沁左翼中旗', { exact: true }).click()
  // The wheels stand at the address's own region.
  await page.getByRole('listbox', { name: '区县' }).press('ArrowDown')
  await page.getByRole('status').filter({ hasText: '科尔沁左翼后旗' }).waitFor()
  await button('确定').click()
  await page.locator('form').getByText('科尔沁左翼后旗').waitFor()
  await button('保存').click()
  await button(/^林建国.*科尔沁左翼后旗/).click()

  await look(page)
  await button(/^优惠券/).click()
  await page.getByRole('radio', { name: /水族用品9折券/ }).click()
  await button('确定').click()
  await page.getByText('￥219.49').last().waitFor()
  await page.getByPlaceholder('选填').fill('放在门口')

  await page.evaluate(() => (window.simulatedPhone!.pays = false))
  await button('提交订单').dblclick()
  await page.getByText('等3件商品').waitFor()
  await page.getByRole('radio', { name: /银行卡支付/ }).click()
  await button('确认支付').dblclick()
  await page.getByText('银行卡余额不足').waitFor()
  await button('重新支付').click()
  await button('确定').click()

  // The order is as it was.
  await button('结算').click()
  await button(/^林建国.*科尔沁左翼后旗/).waitFor()
  expect(await page.getByPlaceholder('选填').last().inputValue()).toBe('放在门口')
  await page.evaluate(() => (window.simulatedPhone!.pays = true))
  await button('提交订单').click()
  await button('确认支付').click()
  await page.getByText('正在支付').waitFor()
  await page.goBack()
  await page.getByText('模拟支付，不会扣款，也不会生成订单').last().waitFor()
  await page.getByRole('heading', { name: '支付成功' }).first().waitFor()
  // What is paid is not offered once more.
  await page.goBack()
  await page.waitForURL(/pagesH\/cart\/cart/)
})

test('an earlier order is found by its product, and tells where its parcel is', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  const button = buttonInFront(page)
  await page.goto('/pagesA/order/order-center/order-center')
  await button('更多操作').click()
  await button('搜索订单').click()
  await page.getByRole('searchbox').fill('缓沉')
  await backend.control('next', { path: '/app-api/trade/order/get-detail', status: 500 })
  await button(/^订单\d+，待收货$/).click()
  await button('刷新重试').click()
  await page.getByText('-¥6.59').first().waitFor()
  await button(/^查看物流/).click()
  await page.getByText(/物流单号：YT\d+/).waitFor()
})
