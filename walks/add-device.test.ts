import type { Page } from 'playwright-core'
import { test, vi } from 'vitest'
import { backend, takePhone } from './phone'

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click()

async function openDevices(page: Page) {
  await press(page, '更多')
  // A menu takes no taps before it has come to rest.
  const device = page.getByRole('dialog').getByText('主缸管家')
  await vi.waitFor(async () => {
    if (await device.isVisible()) return
    await page.getByRole('button', { name: '空间设备' }).click({ timeout: 500 })
    await device.waitFor({ timeout: 500 })
  }, 15_000)
}

/** From the search to the device in the Wi-Fi. */
async function bringIn(page: Page, device: string) {
  await press(page, device)
  await press(page, /^小林家$/)
  await page.getByLabel('WiFi密码').fill('12345679')
  await page.keyboard.press('Enter')
  await page.getByText('WiFi密码错误').waitFor()
  await page.getByLabel('WiFi密码').fill('12345678')
  await press(page, '重新连接')
}

test('a light that is added from its space stands there when its owner comes back', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  await page.goto('/pagesG/pet-detail/pet-detail?spaceId=4')
  await page.getByText('水温', { exact: true }).waitFor()
  await openDevices(page)
  await press(page, '绑定设备')
  await press(page, '添加新设备')
  await bringIn(page, '智能生态灯')
  await press(page, '去配置设备')
  await page.getByRole('textbox', { name: '设备名称' }).fill('鱼缸新灯')
  await press(page, '完成')
  await page.getByText('设备名称已保存！').waitFor()
  await press(page, '确定')
  await page.waitForURL('**/pet-detail?spaceId=4')
  await page.getByText('刷新成功').waitFor()
  await openDevices(page)
  await page.getByRole('dialog').getByText('鱼缸新灯').waitFor()
})

test('a feeder gets a space of its own, also when the first try to bind it fails', async () => {
  const { page } = await takePhone({ signedInAs: '13800000002' })
  await page.goto('/pagesC/device/add-device/add-device')
  await backend.control('next', { path: '/app-api/iot/device/bind', status: 502 })
  await bringIn(page, '智能喂食器')
  await press(page, '重试')
  await press(page, '去配置设备')
  await press(page, '下一步')
  await page.getByRole('tab', { name: '创建新空间' }).click()
  await page.getByRole('textbox', { name: '空间名称' }).fill('团子的饭厅')
  await press(page, '完成')
  await page.getByText('空间"团子的饭厅"已创建！').waitFor()
  await press(page, '确定')
  await page.waitForURL('**/pages/index/index')
  await page.getByText('团子的饭厅').first().waitFor()
})
