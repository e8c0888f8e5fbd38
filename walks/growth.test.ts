/*
 * Records the growth of pets and checks that drafts, photos and changes survive reloads, rejected
 * requests and late replies. The form keeps unfinished input on the phone, while saved records
 * come from the backend, which the tests also call directly to prepare data or to act as another
 * phone. Delays and errors are set just before the tap that should meet them, since they apply to
 * the next request for a path.
 */
import { expect, test } from 'vitest'
import { backend, waitToAvoidDoubleTap, setPhotosToPick, createPhone } from './phone'

const getGrowthPath = (petId: number) => `/pagesD/pet/growth-track/growth-track?petId=${petId}&categoryId=1`

test('a user records the length of a fish, corrects it and deletes the record', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto(getGrowthPath(5))
  await page.getByText('暂无记录').waitFor()
  await page.getByRole('button', { name: '添加记录' }).last().click()
  await page.getByRole('radio', { name: '体长' }).click()
  await page.getByRole('textbox').fill('9.876')
  // A restart of the app must not lose an unfinished record.
  await page.reload()
  // The field cuts the number to two decimals and does not round it: 9.876 becomes 9.87 and not
  // 9.88.
  expect(await page.getByRole('textbox').inputValue()).toBe('9.87')

  await backend.callTestRoute('next', { path: '/app-api/pet/growth/create', code: 1004, msg: '稍后再试' })
  await page.getByRole('button', { name: '完成' }).click()
  await page.getByText('稍后再试').waitFor()
  await page.getByRole('textbox').click()
  // The first attempt was rejected, and this one is a double tap. The single edit button below
  // shows that only one record came out of both.
  await page.getByRole('button', { name: '完成' }).dblclick()
  await page.getByText('添加成功').waitFor()
  // Waits until the form has disappeared.
  await page.getByRole('textbox').waitFor({ state: 'detached' })
  await page.getByText('9.87cm').waitFor()
  expect(await page.getByRole('button', { name: '编辑' }).count()).toBe(1)
  await page.getByRole('tab', { name: '周' }).click()
  await page.getByRole('heading', { name: '长度' }).waitFor()
  await page.getByRole('tab', { name: '日' }).click()

  await page.getByRole('button', { name: '编辑' }).click()
  await page.getByRole('textbox').fill('10')
  // The draft of a change must survive a reload too, and must win over the saved 9.87.
  await page.reload()
  expect(await page.getByRole('textbox').inputValue()).toBe('10')
  // In the meantime, another phone adds a photo to the record.
  const { accessToken: token } = await backend.signIn('13800000001')
  const { data } = await backend.call('/app-api/pet/growth/page', { token, body: { petId: 5 } })
  // There was no record before this test, so the first one in the list is the one being edited.
  // The copy keeps its length of 9.87 and gains a photo.
  const body = { ...data.list[0], photoUrls: ['/static/sample/moment/tank.jpg'] }
  await backend.call('/app-api/pet/growth/update', { token, method: 'PUT', body })
  await page.getByRole('button', { name: '返回' }).last().click()
  // Leaving a changed form brings up a question. This answer keeps the form with the 10 in it.
  await page.getByRole('button', { name: '继续编辑' }).click()
  // Keeps the request open for two seconds, so that the user can go back before the reply arrives.
  await backend.callTestRoute('next', { path: '/app-api/pet/growth/update', delay: 2000 })
  await waitToAvoidDoubleTap(page)
  await page.getByRole('button', { name: '保存' }).click()
  // A user who leaves the form while it is being saved gets no question. The list shows the change as soon as it is
  // saved.
  await page.goBack()
  await page.getByRole('tab', { name: '日' }).waitFor()
  await page.getByText('更新成功').waitFor()
  await page.getByText('10cm').waitFor()
  // The photo from the other phone must still be there. Saving the old form has to change the
  // length without putting back the empty list of photos that it started with.
  await page.getByRole('listitem').getByRole('button', { name: '查看图片' }).waitFor()

  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await page.getByText('暂无记录').waitFor()
})

test('a user adds a record with three photos; an earlier form that they closed unchanged leaves no draft', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto(getGrowthPath(5))
  // Files can be saved on the phone only after the second start, because they need the service worker.
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.reload()
  // A locator searches again each time it is used, so this one also works after the form was
  // opened and closed.
  const addButton = page.getByRole('button', { name: '添加记录' }).last()
  await addButton.click()
  await page.getByRole('radio', { name: '体长' }).click()
  await page.getByRole('button', { name: '返回' }).last().click()

  await addButton.click()
  // The choice of record types appears again, which it would not do if the closed form had left a
  // draft to continue.
  await page.getByRole('radio', { name: '美好瞬间' }).click()
  await page.getByRole('textbox').fill('换了新水草')
  await page.getByRole('button', { name: '上一步' }).click()
  await page.getByRole('radio', { name: '美好瞬间' }).click()
  expect(await page.getByRole('textbox').inputValue()).toBe('换了新水草')
  // The photos must be set before the tap that picks them.
  await setPhotosToPick(page, 'moment/sofa', 'moment/box', 'moment/night')
  await page.getByRole('button', { name: '添加图片' }).click()
  await page.getByRole('button', { name: '从相册选择' }).click()
  await expect.poll(() => page.getByRole('button', { name: '移除' }).count()).toBe(3)
  // The text and all three photos must come back from the draft, since they are sent after this
  // reload.
  await page.reload()
  await backend.callTestRoute('next', { path: '/app-api/pet/growth/create', code: 1004, msg: '稍后再试' })
  await page.getByRole('button', { name: '完成' }).click()
  await page.getByText('稍后再试').waitFor()
  // The phone keeps the photos until the record is saved, because the backend deletes unused photos after some time.
  const countSavedFiles = () => page.evaluate(async () => (await (await caches.open('saved-files')).keys()).length)
  expect(await countSavedFiles()).toBe(3)
  await waitToAvoidDoubleTap(page)
  await page.getByRole('button', { name: '完成' }).click()
  await page.getByText('添加成功').waitFor()
  await page.getByText('换了新水草').waitFor()
  await expect.poll(() => page.getByRole('button', { name: '查看图片' }).count()).toBe(3)
  // Polls, because the files may be removed shortly after the success message appears.
  await expect.poll(countSavedFiles).toBe(0)
})

test('a user finds the photo of a year, although many records without a photo are newer', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  const { accessToken: token } = await backend.signIn('13800000001')
  const metric = { metricCode: 'length', metricName: '长度', unit: 'cm', dataType: 'NUMBER', stringValue: '9' }
  // Creates 25 records from March 1 to 25, 2021, and only the oldest has a photo. A page that
  // loaded just the newest records would not find it.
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
  await page.goto(getGrowthPath(6))
  await page.getByRole('tab', { name: '年' }).click()
  const yearLabel = page.getByText('2021年')
  // Goes back one year at a time, so the number of taps depends on the current date. `isVisible`
  // answers at once and does not wait.
  while (!(await yearLabel.isVisible())) await page.getByRole('button', { name: '上一年' }).click()
  await page.getByText('03-01').waitFor()
  expect(await page.getByRole('button', { name: '添加轨迹' }).count()).toBe(0)
})

test('a user changes the period twice and sees the last one, even if the reply for the other one arrives later', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto(getGrowthPath(6))
  await page.getByText('暂无记录').waitFor()
  // Only the next request is delayed, which is the one for the year. The reply for the day can
  // overtake it.
  await backend.callTestRoute('next', { path: '/app-api/pet/growth/page', delay: 1000 })
  // Listens before the taps so that no reply is missed. Requests without a body count as no match.
  const lateReply = page.waitForResponse((reply) => reply.request().postData()?.includes('"pageNo":1') ?? false)
  await page.getByRole('tab', { name: '年' }).click()
  await page.getByRole('tab', { name: '日' }).click()
  await lateReply
  await page.getByText('暂无记录').waitFor()
  await page.getByRole('tab', { name: '日', selected: true }).waitFor()
})
