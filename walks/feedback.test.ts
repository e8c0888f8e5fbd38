import { expect, test } from 'vitest'
import { backend, takePhone } from './phone'

const refuseUpload = () => backend.control('next', { path: '/app-api/infra/file/upload', code: 1004 })
const photo = (name: string) => `public/static/sample/photo/${name}.jpg`

test('a person tells of a trouble on a bad network: nothing is lost, and the staff gets all of it once', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  const tap = (name: string) => page.getByRole('button', { name }).click()
  async function add(kind: string, ...files: string[]) {
    const chooser = page.waitForEvent('filechooser')
    await tap('添加照片/视频')
    await tap(kind)
    await (await chooser).setFiles(files)
  }

  await page.goto('/pagesB/user/feedback/feedback-list')
  await page.getByText('处理中').waitFor()
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.goto('/pagesB/user/feedback/create-feedback')
  const send = page.getByRole('button', { name: '提交反馈' })
  await tap('请选择问题发生场景')
  await page.getByRole('radio', { name: '设备连接' }).click()
  await tap('请选择您遇到问题的设备')
  await page.getByRole('radio', { name: '检疫缸管家' }).click()
  const description = page.getByRole('textbox', { name: '问题描述' })
  await description.fill('检疫缸管家三天前离线以后再也没有')
  expect(await send.isDisabled()).toBe(true)
  await description.fill('检疫缸管家三天前离线以后再也没有连上，重启过两次。')

  await refuseUpload()
  await add('上传图片', photo('fish-in-the-morning'), photo('fish-and-shrimp'))
  await tap('重新上传')
  await expect.poll(() => page.getByRole('button', { name: '查看图片' }).count()).toBe(2)
  // What was typed and uploaded outlives the page.
  await page.reload()
  await page.getByText('(照片/视频)(2/6)').waitFor()
  await add('上传视频', 'app/components/video-player/wide.webm')
  await page.getByRole('button', { name: '播放视频' }).waitFor()

  // So does a film, which is only sent with the feedback.
  await page.reload()
  await page.getByRole('button', { name: '播放视频' }).waitFor()

  // The pictures are sent anew: the backend keeps none for days that is in no feedback.
  await expect.poll(() => page.getByRole('button', { name: '查看图片' }).count()).toBe(2)
  await refuseUpload()
  await send.click()
  await page.getByText('视频上传失败，请重试').waitFor()
  await send.dblclick()
  await page.getByText('反馈成功！').waitFor()

  await page.goto('/pagesB/user/feedback/feedback-list')
  const mine = page.getByRole('button', { name: '重启过两次' })
  await mine.click()
  await page.getByText('关联设备: 检疫缸管家').waitFor()
  expect(await page.getByRole('button', { name: '查看图片' }).count()).toBe(2)
  await page.getByRole('button', { name: '播放视频' }).waitFor()
  await page.goBack()
  await mine.waitFor()
  expect(await mine.count()).toBe(1)
})
