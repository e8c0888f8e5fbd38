import type { Page } from 'playwright-core'
import { test, vi } from 'vitest'
import { backend, createPhone } from './phone'

const tapButton = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click()

async function openSpaceDevices(page: Page) {
  await tapButton(page, '更多')
  // Tries again, because the menu ignores taps while it slides in.
  const device = page.getByRole('dialog').getByText('主缸管家')
  await vi.waitFor(async () => {
    if (await device.isVisible()) return
    await page.getByRole('button', { name: '空间设备' }).click({ timeout: 500 })
    await device.waitFor({ timeout: 500 })
  }, 15_000)
}

/** Connects a new device to the Wi-Fi. The first password is wrong. */
async function connectToWifi(page: Page, deviceName: string) {
  await tapButton(page, deviceName)
  await tapButton(page, /^小林家$/)
  await page.getByLabel('WiFi密码').fill('12345679')
  await page.keyboard.press('Enter')
  await page.getByText('WiFi密码错误').waitFor()
  await page.getByLabel('WiFi密码').fill('12345678')
  await tapButton(page, '重新连接')
}

test('the owner of a space connects a new light from there, and then sees it in the space', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto('/pagesG/pet-detail/pet-detail?spaceId=4')
  await page.getByText('水温', { exact: true }).waitFor()
  await openSpaceDevices(page)
  await tapButton(page, '绑定设备')
  await tapButton(page, '添加新设备')
  await connectToWifi(page, '智能生态灯')
  await tapButton(page, '去配置设备')
  await page.getByRole('textbox', { name: '设备名称' }).fill('鱼缸新灯')
  await tapButton(page, '完成')
  await page.getByText('设备名称已保存！').waitFor()
  await tapButton(page, '确定')
  await page.waitForURL('**/pet-detail?spaceId=4')
  await page.getByText('刷新成功').waitFor()
  await openSpaceDevices(page)
  await page.getByRole('dialog').getByText('鱼缸新灯').waitFor()
})

test('a user connects a feeder and creates a space for it, although the first request to add the device fails', async () => {
  const { page } = await createPhone({ signedInAs: '13800000002' })
  await page.goto('/pagesC/device/add-device/add-device')
  await backend.callTestRoute('next', { path: '/app-api/iot/device/bind', status: 502 })
  await connectToWifi(page, '智能喂食器')
  await tapButton(page, '重试')
  await tapButton(page, '去配置设备')
  await tapButton(page, '下一步')
  await page.getByRole('tab', { name: '创建新空间' }).click()
  await page.getByRole('textbox', { name: '空间名称' }).fill('团子的饭厅')
  await tapButton(page, '完成')
  await page.getByText('空间"团子的饭厅"已创建！').waitFor()
  await tapButton(page, '确定')
  await page.waitForURL('**/pages/index/index')
  await page.getByText('团子的饭厅').first().waitFor()
})
