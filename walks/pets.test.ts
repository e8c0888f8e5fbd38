/*
 * Takes a signed-in user through adding, changing and deleting a pet, and through adding and
 * deleting a plant, in a real browser. The two tests use different users on phones of their own
 * but share one backend. The pet test mixes taps in the app with direct backend calls: test routes
 * prepare a failure before the step that meets it, and the logged requests and stored data are
 * checked afterwards. A prepared failure therefore has to come before the tap that triggers the
 * request.
 */
import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { backend, waitToAvoidDoubleTap, createPhone } from './phone'

const PETS = '/pagesD/pet/pet-info/pet-info'
/**
 * Compares only the end of the path, so '/pet/pet/create' finds '/app-api/pet/pet/create'. Nothing
 * limits the search to one phone, so an exact count holds only while no other step calls the same
 * path.
 */
const findRequests = async (path: string) =>
  (await backend.callTestRoute('requests')).filter((request: { path: string }) => request.path.endsWith(path))

/** Presses a button with the keyboard. That also works while the button slides in or looks disabled. */
const pressButton = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).press('Enter')

test('a user adds a cat with a photo, changes its name and deletes it', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  const pressNext = () => pressButton(page, '下一步')
  await page.goto(PETS)
  await page.getByRole('button', { name: '添加宠物' }).click()
  await pressNext()
  await page.getByPlaceholder('搜索品种...').fill('bu ou')
  await page.getByRole('radio', { name: /布偶猫/ }).click()
  await pressNext()
  await page.getByPlaceholder('给宠物起个好听的名字').fill('奶油')
  // Tries again, because the questions about the pet may not have loaded yet.
  const isErrorVisible = () => pressNext().then(() => page.getByText('请填写性别').isVisible())
  // The sex is still unanswered here, so the form stays at this step however often the button is
  // pressed.
  await expect.poll(isErrorVisible).toBe(true)
  await page.getByText('母', { exact: true }).click()
  // A phone with little memory may reload the page. That must not lose what the user has entered.
  await page.reload()
  // Goes through the steps once more after the reload. The option `checked: true` finds a radio
  // button only if the earlier choice has survived.
  await pressNext()
  await page.getByRole('radio', { name: /布偶猫/, checked: true }).click()
  await pressNext()
  await page.getByRole('radio', { name: '母', checked: true }).waitFor()
  // Starts to wait before the chooser opens, because an event that fires before the wait would be
  // missed.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '点击上传头像' }).click()
  // Makes the first upload fail. The test never taps the retry button, yet the avatar sent later
  // must contain '/files/', so the app has to upload the photo again without being asked.
  await backend.callTestRoute('next', { path: '/app-api/infra/file/upload', status: 503 })
  await pressButton(page, '从相册选择')
  await (await chooser).setFiles('public/static/sample/photo/cat-playing.jpg')
  await page.getByRole('button', { name: '上传失败，点击重试' }).waitFor()
  await pressNext()

  // At the first attempt, the space is created, but not the cat. At the second one, the reply is lost. In the end there
  // must be only one space and one cat.
  await page.getByRole('tab', { name: '创建新空间' }).click()
  await backend.callTestRoute('next', { path: '/app-api/pet/pet/create', code: 1002, msg: '名字已被占用' })
  await page.getByText('已自动选择此模版').waitFor()
  await page.getByRole('button', { name: '完成' }).click()
  await page.getByText('名字已被占用').waitFor()
  await pressButton(page, '确定')
  // Fetching first lets the backend create the cat. Aborting afterwards shows the page a network
  // error, as if the connection broke before the reply arrived.
  const loseReply = async (route: Route) => {
    await route.fetch()
    await route.abort()
  }
  await page.route('**/pet/pet/create', loseReply, { times: 1 })
  await waitToAvoidDoubleTap(page)
  await page.getByRole('button', { name: '完成' }).click()
  await page.getByText('创建失败，请稍后重试').waitFor()
  await pressButton(page, '确定')
  await waitToAvoidDoubleTap(page)
  await page.getByRole('button', { name: '完成' }).dblclick()
  await page.getByText('空间"奶油的小窝"已创建！').waitFor()
  // 完成 has been pressed in three attempts, the last one with a double click. The log may still
  // hold just one request for the space and two for the cat.
  expect(await findRequests('/pet/space/create')).toHaveLength(1)
  const created = await findRequests('/pet/pet/create')
  expect(created).toHaveLength(2)
  expect(created[1].body).toMatchObject({
    name: '奶油',
    fields: { sex: '母' },
    avatar: expect.stringContaining('/files/'),
  })
  await pressButton(page, '确定')
  await page.getByText('我的宠物(6)').waitFor()

  await page.getByRole('button', { name: '奶油' }).click()
  await pressButton(page, '更多')
  await pressButton(page, '编辑')
  await page.getByPlaceholder('请输入宠物名称').fill('奶酪')
  await page.reload()
  await page.getByPlaceholder('请输入宠物名称').waitFor()
  // Leaving with an unsaved name brings up a question. As it also appears after the reload, the
  // app must have kept the edit.
  await page.goBack()
  await pressButton(page, '继续编辑')
  // In the meantime, another phone saves the weight of the cat.
  const { accessToken: token } = await backend.signIn('13800000001')
  // With a page size of 1, this takes the first pet of the list, which has to be the cat added
  // last.
  const [{ id }] = (await backend.call('/app-api/pet/pet/page?pageNo=1&pageSize=1', { token })).data.list
  const otherChanges = { id, feature: '爱睡觉', fields: { sex: '母', weight: '4.2' } }
  await backend.call('/app-api/pet/pet/update', { method: 'PUT', token, body: otherChanges })
  await page.getByRole('button', { name: '保存' }).click()
  await page.getByText('保存成功').waitFor()
  await page.getByRole('heading', { name: '奶酪' }).waitFor()
  const { data: pet } = await backend.call(`/app-api/pet/pet/get?id=${id}`, { token })
  // The other phone sent no name, and this one changed only the name, so both changes must be
  // present. The weight sent as the text '4.2' in `fields` must also appear as the number 4.2
  // beside it.
  expect(pet).toMatchObject({ ...otherChanges, name: '奶酪', weight: 4.2 })

  await pressButton(page, '更多')
  await pressButton(page, '删除')
  await page.getByText('已知晓并确定删除').click()
  await pressButton(page, '确定')
  // One cat was added and one deleted: the number went from 5 to 6 and must be 5 again.
  await page.getByText('我的宠物(5)').waitFor()
})

test('a user adds a plant, finds it in its category and deletes it', async () => {
  const { page } = await createPhone({ signedInAs: '13800000002' })
  await page.goto('/pagesD/plant/my-plants/my-plants')
  const cards = page.getByRole('article')
  // `count()` does not wait, so a card must be visible before the cards are counted.
  await cards.first().waitFor()
  expect(await cards.count()).toBe(10)
  await page.getByRole('button', { name: '添加植物' }).click()
  await page.getByRole('radio', { name: '驱蚊植物' }).click()
  await page.getByRole('button', { name: '下一步' }).click()
  await page.getByRole('radio', { name: '薄荷', exact: true }).click()
  await page.getByRole('button', { name: '下一步' }).click()
  await page.getByPlaceholder('给绿植起个好听的名字').fill('小清凉')
  await page.getByRole('button', { name: '完成' }).dblclick()
  await page.getByText('小清凉已经成功加入你的花园！').waitFor()
  await pressButton(page, '确定')

  await page.getByRole('tab', { name: '驱蚊植物' }).click()
  const mint = page.getByRole('article', { name: '小清凉' })
  await mint.getByText('薄荷').waitFor()
  // Polls, because the list needs time to change from the 10 earlier plants to this category. A
  // count of 1 also shows that the double click on 完成 added only one plant.
  await expect.poll(() => cards.count()).toBe(1)
  await mint.getByRole('button', { name: '删除' }).click()
  // The card has a button with the same name, so the search is limited to the dialog.
  await page.getByRole('dialog').getByRole('button', { name: '删除' }).press('Enter')
  await page.getByText('还没有添加植物').waitFor()
})
