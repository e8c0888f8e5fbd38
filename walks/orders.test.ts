/*
 * Takes an order from the cart through address, coupon and payment, and looks up an earlier order.
 * The flag `simulatedPhone.pays` in the page decides whether a payment succeeds, so it is set
 * before each attempt. Playwright actions fail if a locator matches several elements, which is why
 * some steps choose the first or last match.
 */
import { expect, test } from 'vitest'
import { backend, createButtonFinder, waitToAvoidDoubleTap, createPhone } from './phone'

test('a user orders the products in the cart with another address and a coupon, and pays at the second attempt', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  const findButton = createButtonFinder(page)
  await page.goto('/pages/profile/profile')
  await findButton('购物车').click()
  await findButton('结算').click()
  await page.getByPlaceholder('选填').fill('送给外婆')
  await page.goBack()
  await findButton('结算').click()
  // The text is gone, because the user has cancelled the first order by going back.
  expect(await page.getByPlaceholder('选填').last().inputValue()).toBe('')

  await findButton(/翠苑街道青荷苑/).click()
  await findButton('编辑林建国').click()
  await page.getByText('内蒙古自治区 通辽市 科尔沁左翼中旗', { exact: true }).click()
  // The region picker opens with the current region of the address.
  await page.getByRole('listbox', { name: '区县' }).press('ArrowDown')
  // Waits until the picker has taken over the key press, because a confirmation before that could
  // save the old region.
  await page.getByRole('status').filter({ hasText: '科尔沁左翼后旗' }).waitFor()
  await findButton('确定').click()
  await page.locator('form').getByText('科尔沁左翼后旗').waitFor()
  await findButton('保存').click()
  // The pattern starts with the name, so it can't match the edit button, and it needs the new
  // region, so it waits for the saved address.
  await findButton(/^林建国.*科尔沁左翼后旗/).click()

  await waitToAvoidDoubleTap(page)
  await findButton(/^优惠券/).click()
  await page.getByRole('radio', { name: /水族用品9折券/ }).click()
  await findButton('确定').click()
  await page.getByText('￥219.49').last().waitFor()
  await page.getByPlaceholder('选填').fill('放在门口')

  // The flag lives in the window object, so a full page load between here and the payment would
  // lose it.
  await page.evaluate(() => (window.simulatedPhone!.pays = false))
  // Double clicks here and at the payment must act like single ones. The next wait fails if its
  // text appears twice.
  await findButton('提交订单').dblclick()
  await page.getByText('等3件商品').waitFor()
  await page.getByRole('radio', { name: /银行卡支付/ }).click()
  await findButton('确认支付').dblclick()
  await page.getByText('银行卡余额不足').waitFor()
  await findButton('重新支付').click()
  await findButton('确定').click()

  // After the failed payment, the user finds the address and the text of the order again.
  await findButton('结算').click()
  await findButton(/^林建国.*科尔沁左翼后旗/).waitFor()
  expect(await page.getByPlaceholder('选填').last().inputValue()).toBe('放在门口')
  await page.evaluate(() => (window.simulatedPhone!.pays = true))
  await findButton('提交订单').click()
  await findButton('确认支付').click()
  await page.getByText('正在支付').waitFor()
  // The user leaves while the payment is still running, and its success must be reported all the
  // same.
  await page.goBack()
  await page.getByText('模拟支付，不会扣款，也不会生成订单').last().waitFor()
  await page.getByRole('heading', { name: '支付成功' }).first().waitFor()
  // "Back" must not lead to the paid order.
  await page.goBack()
  await page.waitForURL(/pagesH\/cart\/cart/)
})

test('a user finds an earlier order by the name of a product, and sees where the parcel is', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  const findButton = createButtonFinder(page)
  await page.goto('/pagesA/order/order-center/order-center')
  await findButton('更多操作').click()
  await findButton('搜索订单').click()
  await page.getByRole('searchbox').fill('缓沉')
  // Only the next request fails, so the order first shows an error, and the retry button then gets
  // the real answer.
  await backend.callTestRoute('next', { path: '/app-api/trade/order/get-detail', status: 500 })
  // The click fails if several orders match, so the search must have left only one that is waiting
  // for receipt.
  await findButton(/^订单\d+，待收货$/).click()
  await findButton('刷新重试').click()
  await page.getByText('-¥6.59').first().waitFor()
  await findButton(/^查看物流/).click()
  await page.getByText(/物流单号：YT\d+/).waitFor()
})
