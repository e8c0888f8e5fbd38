/*
 * Works through the list of spaces: loading it in portions, changing a space's looks, deleting one
 * and adding one. Each test signs in as one of the seeded users and finds its cards by role and
 * name. The counts rest on the user 13800000002 starting with 25 spaces. A second phone shows what
 * a guest gets to see of the owner's changes.
 */
import { expect, test } from 'vitest'
import { backend, takePhone } from './phone'

const SPACES = '/pagesD/space/my-space/my-space'

test('somebody with 25 spaces finds the last one, looks in, and comes back to it', async () => {
  const { page } = await takePhone({ signedInAs: '13800000002' })
  await page.goto(SPACES)
  const cards = page.getByRole('article')
  await cards.first().waitFor()
  expect(await cards.count()).toBe(10)
  // Bringing the last card into view loads the next portion. The count goes from 10 to 20, then to
  // 25 with the remaining five. The locator for the last card is resolved again in each round, so
  // it moves down with the list.
  for (const count of [20, 25]) {
    await cards.last().scrollIntoViewIfNeeded()
    await expect.poll(() => cards.count()).toBe(count)
  }
  await page.getByText('已加载全部').waitFor()
  await cards.last().getByRole('button', { name: '查看详情' }).click()
  await page.waitForURL('**/pagesG/pet-detail/pet-detail?spaceId=*')
  await page.goBack()
  await page.waitForURL(`**${SPACES}`)
  await expect.poll(() => cards.last().isVisible()).toBe(true)
  // The loaded portions must survive the way back: a list that started over would hold 10 cards.
  expect(await cards.count()).toBe(25)
})

test('an owner dresses up a space, and a guest sees it but cannot change it', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  await page.goto(SPACES)
  const tank = page.getByRole('article', { name: '客厅鱼缸' })

  await tank.getByRole('button', { name: '选择卡通图' }).click()
  await page.getByRole('button', { name: '小蓝' }).click()
  await page.getByText('卡通图更新成功').waitFor()
  await tank.getByRole('button', { name: '重命名' }).click()
  await page.getByRole('textbox', { name: '空间名称' }).fill('小蓝的家')
  await page.keyboard.press('Enter')
  await page.getByText('修改成功').waitFor()

  // The card is found by its name, so the tank locator no longer matches after the renaming.
  const renamed = page.getByRole('article', { name: '小蓝的家' })
  await renamed.getByRole('button', { name: '更换封面' }).click()
  // Starts listening before the click and awaits the event after it. Awaiting it here would block
  // forever, and listening after the click could miss it.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '相册' }).click()
  await (await chooser).setFiles('public/static/sample/photo/fish-in-the-morning.jpg')
  await page.getByText('封面更新成功').waitFor()

  const guest = await takePhone({ signedInAs: '13800000003' })
  await guest.page.goto(SPACES)
  await guest.page.getByRole('tab', { name: '受邀' }).click()
  const shared = guest.page.getByRole('article', { name: '小蓝的家' })
  // The wait ensures that the card is drawn, because count() returns at once. The details button
  // must then be the only one, so nothing on the card offers a change.
  await shared.getByRole('button', { name: '查看详情' }).waitFor()
  expect(await shared.getByRole('button').count()).toBe(1)
  // A picture under /static/ would be one that ships with the app, not the uploaded cover.
  expect(await shared.locator('img').first().getAttribute('src')).not.toContain('/static/')
})

test('a refused deletion says why; an allowed one takes the space away', async () => {
  const { page } = await takePhone({ signedInAs: '13800000002' })
  await page.goto(SPACES)
  const vase = page.getByRole('article', { name: '卧室花瓶' })
  await vase.getByRole('button', { name: '删除' }).click()
  // Prepares the refusal before the confirmation is sent. It applies to one call only, so the
  // second confirmation goes through.
  await backend.control('next', { path: '/app-api/pet/space/delete', code: 1002, msg: '请先移走空间里的设备' })
  const confirm = page.getByRole('dialog').getByRole('button', { name: '确定' })
  await confirm.click()
  await page.getByText('请先移走空间里的设备').waitFor()
  // The dialog must stay open after the refusal, because the same button is used to try again.
  await confirm.click()
  await page.getByText('删除成功').waitFor()
  await expect.poll(() => vase.count()).toBe(0)
  // The total in the tab must follow too: 25 spaces less the deleted one.
  await page.getByRole('tab', { name: '全部(24)' }).waitFor()
})

test('a new tank takes three steps and stands in the list at once', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  await page.goto(SPACES)
  await page.getByRole('button', { name: '添加空间' }).click()
  await page.getByRole('radio', { name: '观赏鱼' }).click()
  await page.getByRole('button', { name: '下一步' }).click()
  await page.getByRole('textbox', { name: '空间名称' }).fill('书房草缸')
  await page.getByRole('button', { name: '下一步' }).click()
  await page.getByRole('radio', { name: '水草造景缸模板' }).click()
  await page.getByRole('button', { name: '完成' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '好的' }).click()
  // There is no navigation by the test before this, so the app itself has to lead back to a list
  // that already holds the new space.
  await page.getByRole('article', { name: '书房草缸' }).waitFor()
})
