/*
 * Sends one feedback through a series of failed uploads and page reloads, then opens it from the
 * list to check that everything arrived once. Failures are ordered from the backend just before
 * the step that they should hit, so the order of the steps decides which file fails.
 */
import { expect, test } from 'vitest'
import { backend, createPhone } from './phone'

/**
 * Rejects one upload only; the next attempt goes through.
 */
const failNextUpload = () => backend.callTestRoute('next', { path: '/app-api/infra/file/upload', code: 1004 })
const getPhotoPath = (name: string) => `public/static/sample/photo/${name}.jpg`

test('a user sends feedback with photos and a video on a bad network, without losing anything or sending it twice', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  const tapButton = (name: string) => page.getByRole('button', { name }).click()
  async function addFiles(menuItem: string, ...files: string[]) {
    // Starts to listen before the taps, because the event would be missed if the file chooser
    // opened first. It is awaited only after them.
    const chooser = page.waitForEvent('filechooser')
    await tapButton('添加照片/视频')
    await tapButton(menuItem)
    await (await chooser).setFiles(files)
  }

  await page.goto('/pagesB/user/feedback/feedback-list')
  await page.getByText('处理中').waitFor()
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.goto('/pagesB/user/feedback/create-feedback')
  const sendButton = page.getByRole('button', { name: '提交反馈' })
  await tapButton('请选择问题发生场景')
  await page.getByRole('radio', { name: '设备连接' }).click()
  await tapButton('请选择您遇到问题的设备')
  await page.getByRole('radio', { name: '检疫缸管家' }).click()
  const description = page.getByRole('textbox', { name: '问题描述' })
  await description.fill('检疫缸管家三天前离线以后再也没有')
  // Scene and device are chosen, but 16 characters of text are not enough to send. The text below
  // has 25.
  expect(await sendButton.isDisabled()).toBe(true)
  await description.fill('检疫缸管家三天前离线以后再也没有连上，重启过两次。')

  await failNextUpload()
  // One of the two uploads fails, so there is a single button for another attempt, and both photos
  // are there after it.
  await addFiles('上传图片', getPhotoPath('fish-in-the-morning'), getPhotoPath('fish-and-shrimp'))
  await tapButton('重新上传')
  await expect.poll(() => page.getByRole('button', { name: '查看图片' }).count()).toBe(2)
  // A restart of the app must not lose the text and the uploaded photos.
  await page.reload()
  await page.getByText('(照片/视频)(2/6)').waitFor()
  await addFiles('上传视频', 'app/components/video-player/wide.webm')
  await page.getByRole('button', { name: '播放视频' }).waitFor()

  // Nor must it lose the video, which is only uploaded when the user sends the feedback.
  await page.reload()
  await page.getByRole('button', { name: '播放视频' }).waitFor()

  // The photos are uploaded again, because the backend deletes photos that belong to no feedback after some time.
  await expect.poll(() => page.getByRole('button', { name: '查看图片' }).count()).toBe(2)
  // The photos are back by now, so the upload that fails is that of the video.
  await failNextUpload()
  await sendButton.click()
  await page.getByText('视频上传失败，请重试').waitFor()
  // The double tap must not create a second feedback, which the count at the end checks.
  await sendButton.dblclick()
  await page.getByText('反馈成功！').waitFor()

  await page.goto('/pagesB/user/feedback/feedback-list')
  const newFeedback = page.getByRole('button', { name: '重启过两次' })
  await newFeedback.click()
  await page.getByText('关联设备: 检疫缸管家').waitFor()
  expect(await page.getByRole('button', { name: '查看图片' }).count()).toBe(2)
  await page.getByRole('button', { name: '播放视频' }).waitFor()
  await page.goBack()
  await newFeedback.waitFor()
  expect(await newFeedback.count()).toBe(1)
})
