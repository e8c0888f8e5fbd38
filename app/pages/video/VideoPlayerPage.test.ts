import { beforeEach, expect, test, vi } from 'vitest'
import { overlays, hideToast } from '../../shell/overlays'
import { mountPage } from '../../testing/mount'
import { formatCount } from './labels'
import VideoPlayerPage from './VideoPlayerPage.vue'

beforeEach(hideToast)

test.each([
  [415, '415'],
  [1109, '1.1k'],
  [9999, '10.0k'],
  [10000, '1.0w'],
  [23156, '2.3w'],
])('shortens %i to %s', (count, text) => expect(formatCount(count)).toBe(text))

async function openPage(query: string) {
  const { host } = mountPage(VideoPlayerPage, `/pages/video/video-player${query}`)
  await vi.waitFor(() => expect(host.querySelector('video')).not.toBeNull())
  return host
}

test.each([
  ['?aspectRatio=9%3A16', 4],
  ['?aspectRatio=9%253A16', 4],
  ['?aspectRatio=9%3', 1],
  ['', 1],
])('"%s" shows %i video(s)', async (query, count) => {
  expect((await openPage(query)).querySelectorAll('video')).toHaveLength(count)
})

test('a second tap removes the like', async () => {
  const likeButton = (await openPage('')).querySelector<HTMLElement>('[aria-label="点赞"]')!
  for (const [toast, count] of [
    ['点赞成功', '1110'],
    ['已取消点赞', '1109'],
  ]) {
    likeButton.click()
    expect(overlays.toast?.title).toBe(toast)
    await vi.waitFor(() => expect(likeButton.textContent).toBe(count))
  }
})

test('"重试" hides the error and does not reload the video', async () => {
  const host = await openPage('')
  const video = host.querySelector('video')!
  const load = vi.spyOn(video, 'load')
  await vi.waitFor(() => {
    video.dispatchEvent(new Event('error'))
    expect(host.textContent).toContain('视频加载失败')
  })
  ;[...host.querySelectorAll('button')].find(({ textContent }) => textContent === '重试')!.click()
  await vi.waitFor(() => expect(host.textContent).not.toContain('视频加载失败'))
  expect(load).not.toHaveBeenCalled()
})
