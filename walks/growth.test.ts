import { expect, test } from 'vitest'
import { backend, look, pick, takePhone } from './phone'

const trackOf = (petId: number) => `/pagesD/pet/growth-track/growth-track?petId=${petId}&categoryId=1`

test('somebody writes down how long the fish is, corrects it and takes it back', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  await page.goto(trackOf(5))
  await page.getByText('暂无记录').waitFor()
  await page.getByRole('button', { name: '添加记录' }).last().click()
  await page.getByRole('radio', { name: '体长' }).click()
  await page.getByRole('textbox').fill('9.876')
  // A half-written record outlives the app.
  await page.reload()
  expect(await page.getByRole('textbox').inputValue()).toBe('9.87')

  await backend.control('next', { path: '/app-api/pet/growth/create', code: 1004, msg: '稍后再试' })
  await page.getByRole('button', { name: '完成' }).click()
  await page.getByText('稍后再试').waitFor()
  await page.getByRole('textbox').click()
  await page.getByRole('button', { name: '完成' }).dblclick()
  await page.getByText('添加成功').waitFor()
  // The form has slid out.
  await page.getByRole('textbox').waitFor({ state: 'detached' })
  await page.getByText('9.87cm').waitFor()
  expect(await page.getByRole('button', { name: '编辑' }).count()).toBe(1)
  await page.getByRole('tab', { name: '周' }).click()
  await page.getByRole('heading', { name: '长度' }).waitFor()
  await page.getByRole('tab', { name: '日' }).click()

  await page.getByRole('button', { name: '编辑' }).click()
  await page.getByRole('textbox').fill('10')
  await page.reload()
  expect(await page.getByRole('textbox').inputValue()).toBe('10')
  // Meanwhile another phone puts a photo to it.
  const { accessToken: token } = await backend.signIn('13800000001')
  const { data } = await backend.call('/app-api/pet/growth/page', { token, body: { petId: 5 } })
  const body = { ...data.list[0], photoUrls: ['/static/sample/moment/tank.jpg'] }
  await backend.call('/app-api/pet/growth/update', { token, method: 'PUT', body })
  await page.getByRole('button', { name: '返回' }).last().click()
  await page.getByRole('button', { name: '继续编辑' }).click()
  await backend.control('next', { path: '/app-api/pet/growth/update', delay: 2000 })
  await look(page)
  await page.getByRole('button', { name: '保存' }).click()
  // Whoever leaves while it is saved is asked nothing, and sees it as soon as it is.
  await page.goBack()
  await page.getByRole('tab', { name: '日' }).waitFor()
  await page.getByText('更新成功').waitFor()
  await page.getByText('10cm').waitFor()
  await page.getByRole('listitem').getByRole('button', { name: '查看图片' }).waitFor()

  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await page.getByText('暂无记录').waitFor()
})

test('photos chosen together all get into the record, and a form that was only looked at leaves nothing', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  await page.goto(trackOf(5))
  // From the second start on the phone keeps files.
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.reload()
  const add = page.getByRole('button', { name: '添加记录' }).last()
  await add.click()
  await page.getByRole('radio', { name: '体长' }).click()
  await page.getByRole('button', { name: '返回' }).last().click()

  await add.click()
  await page.getByRole('radio', { name: '美好瞬间' }).click()
  await page.getByRole('textbox').fill('换了新水草')
  await page.getByRole('button', { name: '上一步' }).click()
  await page.getByRole('radio', { name: '美好瞬间' }).click()
  expect(await page.getByRole('textbox').inputValue()).toBe('换了新水草')
  await pick(page, 'moment/sofa', 'moment/box', 'moment/night')
  await page.getByRole('button', { name: '添加图片' }).click()
  await page.getByRole('button', { name: '从相册选择' }).click()
  await expect.poll(() => page.getByRole('button', { name: '移除' }).count()).toBe(3)
  await page.reload()
  await backend.control('next', { path: '/app-api/pet/growth/create', code: 1004, msg: '稍后再试' })
  await page.getByRole('button', { name: '完成' }).click()
  await page.getByText('稍后再试').waitFor()
  // Left for days, they would be gone from the backend, but not from the phone.
  const filesHere = () => page.evaluate(async () => (await (await caches.open('saved-files')).keys()).length)
  expect(await filesHere()).toBe(3)
  await look(page)
  await page.getByRole('button', { name: '完成' }).click()
  await page.getByText('添加成功').waitFor()
  await page.getByText('换了新水草').waitFor()
  await expect.poll(() => page.getByRole('button', { name: '查看图片' }).count()).toBe(3)
  await expect.poll(filesHere).toBe(0)
})

test('the best moments of a year are found behind many records without a picture', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  const { accessToken: token } = await backend.signIn('13800000001')
  const metric = { metricCode: 'length', metricName: '长度', unit: 'cm', dataType: 'NUMBER', stringValue: '9' }
  for (let day = 1; day <= 25; day++) {
    const body = {
      petId: 6,
      eventTypeCode: 'size',
      occurredAt: `2021-03-${String(day).padStart(2, '0')} 08:00:00`,
      photoUrls: day === 1 ? ['/static/sample/moment/tank.jpg'] : [],
      metricDataList: [metric],
    }
    await backend.call('/app-api/pet/growth/create', { token, body })
  }
  await page.goto(trackOf(6))
  await page.getByRole('tab', { name: '年' }).click()
  const label = page.getByText('2021年')
  while (!(await label.isVisible())) await page.getByRole('button', { name: '上一年' }).click()
  await page.getByText('03-01').waitFor()
  expect(await page.getByRole('button', { name: '添加轨迹' }).count()).toBe(0)
})

test('the latest period wins, however late the answer for an earlier one comes', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  await page.goto(trackOf(6))
  await page.getByText('暂无记录').waitFor()
  await backend.control('next', { path: '/app-api/pet/growth/page', delay: 1000 })
  const late = page.waitForResponse((answer) => answer.request().postData()?.includes('"pageNo":1') ?? false)
  await page.getByRole('tab', { name: '年' }).click()
  await page.getByRole('tab', { name: '日' }).click()
  await late
  await page.getByText('暂无记录').waitFor()
  await page.getByRole('tab', { name: '日', selected: true }).waitFor()
})
