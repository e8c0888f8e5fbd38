import { expect, test } from 'vitest'
import { backend, takePhone } from './phone'

const TANK = '1965028713094516737'

test('how warm the water was, and all that was done yesterday', async () => {
  const { page, phone } = await takePhone({ signedInAs: '13800000001' })
  await page.goto('/pagesC/device/history-data/history-data?spaceId=4')
  // Right after midnight there is no curve of today yet.
  const earlier = page.getByRole('button', { name: '前一天' })
  await earlier.click()
  const chart = page.getByRole('img', { name: '水温和水质曲线' })
  await chart.locator('svg').first().waitFor()

  // A tap reads the values; a finger that scrolls the page from there reads nothing more.
  await chart.tap()
  const readout = chart.getByText('平均水温: ')
  await readout.waitFor()
  const { x, y } = (await chart.boundingBox())!
  const browser = await phone.newCDPSession(page)
  for (const up of [0, 40, 80, 120, 160]) {
    const touchPoints = [{ x: x + 150, y: y + 150 - up }]
    await browser.send('Input.dispatchTouchEvent', { type: up ? 'touchMove' : 'touchStart', touchPoints })
  }
  await browser.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await readout.waitFor({ state: 'hidden' })

  const figure = page.locator('dd').first()
  const rows = page.getByRole('listitem')
  await expect.poll(() => rows.count()).toBe(20)
  // The next page does not come at first.
  await backend.control('next', { path: '/app-api/iot/device/logs/query', status: 502 })
  await rows.last().scrollIntoViewIfNeeded()
  await page.getByRole('button', { name: '加载失败，点击重试' }).click()
  await expect.poll(() => rows.count()).toBe(40)
  await rows.last().scrollIntoViewIfNeeded()
  await page.getByText('已经到底了').waitFor()
  expect(await rows.count()).toBe(45)

  // Somebody in a hurry: an answer that comes late is for a day that is no longer shown.
  const yesterday = await figure.textContent()
  await backend.control('next', { path: `/app-api/iot/device/${TANK}/properties/agg/bytypemutil`, delay: 1000 })
  const late = page.waitForResponse((reply) => reply.url().endsWith('bytypemutil'))
  await earlier.click()
  await page.getByRole('button', { name: '后一天' }).click()
  await late
  expect(await figure.textContent()).toBe(yesterday)

  const week = page.getByRole('tab', { name: '周' })
  await week.click()
  await page.getByRole('heading', { name: '喂食' }).waitFor()
  await page.getByText('本周水质').waitFor()

  // A second tap asks for the newest.
  const asked = ['aggquery', 'bytypemutil'].map((end) => page.waitForRequest((call) => call.url().endsWith(end)))
  await week.click()
  await Promise.all(asked)
})

test('a part is overdue; once it is replaced, its cycle begins anew', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  await page.goto('/pagesC/device/consumable-list/consumable-list?spaceId=4')
  const part = page.getByRole('button', { name: '益生菌胶囊' })
  expect(await part.textContent()).toContain('已过期')
  await part.click()
  await page.getByRole('button', { name: '重置使用' }).click()
  const confirm = page.getByRole('button', { name: '确认重置' })
  await backend.control('next', {
    path: '/app-api/pet/app/consumable-record/complete',
    code: 1002,
    msg: '设备正在升级',
  })
  await confirm.click()
  await page.getByText('设备正在升级').waitFor()
  await confirm.dblclick()
  await page.getByText('重置成功').waitFor()
  await page.getByRole('listitem').filter({ hasText: '剩余天数' }).getByText('14 天').waitFor()
  await page.goBack()
  await expect.poll(() => part.textContent()).toContain('剩14天')
})
