import { expect, test } from 'vitest'
import { backend, createPhone } from './phone'

const TANK = '1965028713094516737'

test('a user reads the water temperature of yesterday in the chart, and the log of the devices to its end', async () => {
  const { page, phone } = await createPhone({ signedInAs: '13800000001' })
  await page.goto('/pagesC/device/history-data/history-data?spaceId=4')
  // Shows yesterday, because there is no curve for today right after midnight.
  const previousDayButton = page.getByRole('button', { name: '前一天' })
  await previousDayButton.click()
  const chart = page.getByRole('img', { name: '水温和水质曲线' })
  await chart.locator('svg').first().waitFor()

  // A tap on the chart shows values. They disappear when the user scrolls the page with a finger on the chart.
  await chart.tap()
  const readout = chart.getByText('平均水温: ')
  await readout.waitFor()
  const { x, y } = (await chart.boundingBox())!
  const cdp = await phone.newCDPSession(page)
  for (const distance of [0, 40, 80, 120, 160]) {
    const touchPoints = [{ x: x + 150, y: y + 150 - distance }]
    await cdp.send('Input.dispatchTouchEvent', { type: distance ? 'touchMove' : 'touchStart', touchPoints })
  }
  await cdp.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await readout.waitFor({ state: 'hidden' })

  const firstValue = page.locator('dd').first()
  const rows = page.getByRole('listitem')
  await expect.poll(() => rows.count()).toBe(20)
  // The first request for more rows fails.
  await backend.callTestRoute('next', { path: '/app-api/iot/device/logs/query', status: 502 })
  await rows.last().scrollIntoViewIfNeeded()
  await page.getByRole('button', { name: '加载失败，点击重试' }).click()
  await expect.poll(() => rows.count()).toBe(40)
  await rows.last().scrollIntoViewIfNeeded()
  await page.getByText('已经到底了').waitFor()
  expect(await rows.count()).toBe(45)

  // The user goes to another day and back at once. The late reply for the other day must not change the page.
  const yesterday = await firstValue.textContent()
  await backend.callTestRoute('next', { path: `/app-api/iot/device/${TANK}/properties/agg/bytypemutil`, delay: 1000 })
  const lateReply = page.waitForResponse((reply) => reply.url().endsWith('bytypemutil'))
  await previousDayButton.click()
  await page.getByRole('button', { name: '后一天' }).click()
  await lateReply
  expect(await firstValue.textContent()).toBe(yesterday)

  const weekTab = page.getByRole('tab', { name: '周' })
  await weekTab.click()
  await page.getByRole('heading', { name: '喂食' }).waitFor()
  await page.getByText('本周水质').waitFor()

  // A tap on the selected tab loads the latest data.
  const newRequests = ['aggquery', 'bytypemutil'].map((pathEnd) =>
    page.waitForRequest((request) => request.url().endsWith(pathEnd)),
  )
  await weekTab.click()
  await Promise.all(newRequests)
})

test('a user replaces an expired part of a device, and its remaining days start again', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto('/pagesC/device/consumable-list/consumable-list?spaceId=4')
  const part = page.getByRole('button', { name: '益生菌胶囊' })
  expect(await part.textContent()).toContain('已过期')
  await part.click()
  await page.getByRole('button', { name: '重置使用' }).click()
  const confirmButton = page.getByRole('button', { name: '确认重置' })
  await backend.callTestRoute('next', {
    path: '/app-api/pet/app/consumable-record/complete',
    code: 1002,
    msg: '设备正在升级',
  })
  await confirmButton.click()
  await page.getByText('设备正在升级').waitFor()
  await confirmButton.dblclick()
  await page.getByText('重置成功').waitFor()
  await page.getByRole('listitem').filter({ hasText: '剩余天数' }).getByText('14 天').waitFor()
  await page.goBack()
  await expect.poll(() => part.textContent()).toContain('剩14天')
})
