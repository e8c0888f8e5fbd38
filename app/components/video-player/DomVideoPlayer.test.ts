import { afterEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { provideNativeModule } from '../../shell/native'
import { navigateBack } from '../../shell/page-stack'
import { mountComponent, unmountAll } from '../../testing/mount'
import { tallClip, wideClip } from './clips'
import DomVideoPlayer from './DomVideoPlayer.vue'
import { swipeDistance } from './useGestures'
import VideoPreview from './VideoPreview.vue'

afterEach(() => {
  unmountAll()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const EVENTS = ['Play', 'Pause', 'Ended', 'Error', 'Loadedmetadata', 'Durationchange', 'Ratechange', 'Back']

/** A player whose clip has loaded and shown its first picture. Timers are false from then on. */
async function open(props = {}) {
  const heard: unknown[][] = []
  const listeners = EVENTS.map((name) => [
    `on${name}`,
    (...data: unknown[]) => heard.push([name.toLowerCase(), ...data]),
  ])
  const player = mountComponent(DomVideoPlayer, {
    src: wideClip,
    thumbnail: false,
    ...Object.fromEntries(listeners),
    ...props,
  })
  player.host.style.cssText = 'width: 375px; height: 200px'
  await vi.waitFor(() => expect(heard.at(-1)).toEqual(['pause']), 5000)
  const video = player.host.querySelector('video')!
  vi.useFakeTimers()
  return { ...player, heard, video, press: (name: string) => press(player.host, name) }
}

const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

function press(host: HTMLElement, name: string) {
  const button = [...host.querySelectorAll('button')].find((it) => (it.ariaLabel ?? it.textContent?.trim()) === name)
  if (!button) throw new Error(`there is no button ${name}`)
  button.click()
  return nextTick()
}

function touch(host: HTMLElement, type: 'start' | 'move' | 'end', clientX = 100, clientY = 100, on = '.surface') {
  const target = host.querySelector(on)!
  const touches = [new Touch({ identifier: 1, target, clientX, clientY })]
  const fingers = type === 'end' ? { changedTouches: touches } : { touches }
  target.dispatchEvent(new TouchEvent(`touch${type}`, { ...fingers, bubbles: true, cancelable: true }))
  return nextTick()
}
async function tap(host: HTMLElement) {
  await touch(host, 'start')
  await touch(host, 'end')
}

test.each([
  ['inline', 100, 100, false, 28.8],
  ['all the way', 300, 100, false, 80],
  ['of unknown length', -375, 0, false, -90],
  ['over the full screen', 375, 600, true, 260],
  ['in a short video', 375, 20, true, 20],
])('a swipe %s', (_, along, duration, full, seconds) =>
  expect(swipeDistance(along, 375, duration, full)).toBeCloseTo(seconds),
)

test('a loaded clip reports itself and shows its first picture, silent, then waits', async () => {
  const { heard, video, host, instance } = await open()
  expect(heard).toEqual([['loadedmetadata'], ['durationchange', expect.closeTo(20, 0)], ['play'], ['pause']])
  expect(video).toMatchObject({ paused: true, muted: false, controls: false })
  expect(host.textContent).toContain('00:20')

  instance.toSeek(10 as never)
  expect(video.currentTime).toBe(10)
  await touch(host, 'end', host.querySelector('.track')!.getBoundingClientRect().left, 0, '.track')
  expect(video.currentTime).toBe(0)
})

test('whoever plays while the first picture is being fetched is not stopped', async () => {
  const heard: string[] = []
  const { host, instance } = mountComponent(DomVideoPlayer, {
    src: wideClip,
    thumbnail: false,
    muted: true,
    onPlay: () => heard.push('play'),
  })
  await vi.waitFor(() => expect(heard).toEqual(['play']), 5000)
  instance.play()
  await new Promise((done) => setTimeout(done, 300))
  expect(host.querySelector('video')!.paused).toBe(false)
})

test.each([
  ['two quick taps toggle once, at the second', 299, [1, 1]],
  ['two slow taps toggle twice', 301, [1, 2]],
])('%s', async (_, apart, [afterSecond, inTheEnd]) => {
  const { host } = await open()
  const plays = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  await tap(host)
  await pass(apart)
  await tap(host)
  expect(plays).toHaveBeenCalledTimes(afterSecond)
  // The click that some web views send after a touch.
  host.querySelector<HTMLElement>('.surface')!.click()
  await pass(1000)
  expect(plays).toHaveBeenCalledTimes(inTheEnd)
})

test('a resting finger doubles the speed; lifted, the chosen speed returns', async () => {
  const { host, video } = await open({ playbackRate: 1.5 })
  await touch(host, 'start')
  await pass(649)
  expect(video.playbackRate).toBe(1.5)
  await pass(1)
  expect(video.playbackRate).toBe(2)
  expect(host.querySelector('.hint')!.textContent).toContain('2.0x 倍速播放')
  await touch(host, 'end')
  expect(video.playbackRate).toBe(1.5)
  await pass(220)
  expect(host.querySelector('.hint')).toBeNull()
  expect(video.paused).toBe(true)
})

test('a swipe seeks along the video, a vertical one does not', async () => {
  const { host, video } = await open()
  await touch(host, 'start', 100)
  await pass(30)
  await touch(host, 'move', 200)
  const seconds = 16 * (100 / innerWidth) * 1.35
  expect(host.querySelector('.hint')!.textContent).toContain(`+${seconds.toFixed(1)}s`)
  await touch(host, 'end')
  expect(video.currentTime).toBeCloseTo(seconds, 0)

  const before = video.currentTime
  await touch(host, 'start', 100, 100)
  await pass(30)
  await touch(host, 'move', 120, 160)
  await touch(host, 'end')
  await pass(1000)
  expect(video.currentTime).toBe(before)
  expect(video.paused).toBe(true)
})

test('the full screen keeps "back" to itself, also locked, and tidies up when it goes', async () => {
  const setFullScreen = vi.fn()
  provideNativeModule('screen', { setFullScreen })
  const { host, heard, press } = await open({ title: '鱼缸' })
  const view = host.querySelector('.view')!
  const isIdle = () => host.querySelector('.layer')!.classList.contains('idle')

  await press('全屏')
  expect(view.className).toContain('full turned')
  expect(view.getBoundingClientRect()).toMatchObject({ width: innerWidth, height: innerHeight })
  expect(setFullScreen).toHaveBeenLastCalledWith(true)

  await press('锁屏')
  expect(host.querySelector('.bar')).toBeNull()
  await pass(2000)
  expect(isIdle()).toBe(true)
  await navigateBack()
  expect(isIdle()).toBe(false)
  expect(view.className).toContain('full')

  await pass(300)
  await press('解锁屏')
  await navigateBack()
  await nextTick()
  expect(view.className).not.toContain('full')
  await expect(navigateBack()).rejects.toThrow()

  await press('全屏')
  await press('退出全屏')
  expect(heard.at(-1)).toEqual(['back'])
  await press('全屏')
  unmountAll()
  expect(setFullScreen).toHaveBeenLastCalledWith(false)
  await expect(navigateBack()).rejects.toThrow()
})

test('where the phone turns the screen, the player is not drawn turned', async () => {
  const lock = vi.fn(async () => {})
  vi.spyOn(screen, 'orientation', 'get').mockReturnValue({ lock } as never)
  const { host, press } = await open()
  await press('全屏')
  await pass(0)
  expect(lock).toHaveBeenCalledWith('landscape-primary')
  expect(host.querySelector('.turned')).toBeNull()
  unmountAll()
  expect(lock).toHaveBeenLastCalledWith('portrait-primary')
})

test('speed and picture fit are chosen in full screen and last', async () => {
  const { host, video, press, instance } = await open({ muted: true })
  await press('全屏')
  await press('倍速')
  await press('1.5X')
  expect(video.playbackRate).toBe(1.5)
  expect(host.querySelector('.speed')!.textContent).toContain('1.5x')
  await press('更多')
  await press('裁切')
  expect(video.style.objectFit).toBe('cover')
  await pass(5000)
  expect(host.querySelector('.layer')!.classList.contains('idle')).toBe(false)
  await tap(host)
  await nextTick()
  expect(host.querySelector('.panel:not(.panel-leave-active)')).toBeNull()

  vi.useRealTimers()
  instance.toSeek(19.8 as never)
  instance.play()
  await vi.waitFor(() => expect(video.ended).toBe(true), 5000)
  expect(video.playbackRate).toBe(1.5)
})

test('a new source takes the place of the old one; an empty one changes nothing until remove()', async () => {
  const { host, props, video, instance, heard } = await open()
  vi.useRealTimers()
  Object.assign(props, { src: '' })
  await nextTick()
  expect(video.currentSrc).toContain(wideClip)

  Object.assign(props, { src: tallClip })
  await nextTick()
  expect(host.querySelector('.loading')).not.toBeNull()
  await vi.waitFor(() => expect(heard).toHaveLength(8), 5000)
  expect(host.querySelector('video')).toBe(video)
  expect(video.videoHeight).toBe(320)
  expect([...host.querySelectorAll('button')].map((button) => button.ariaLabel)).not.toContain('全屏')

  instance.remove()
  await vi.waitFor(() => expect(video.networkState).toBe(HTMLMediaElement.NETWORK_EMPTY))
})

test('a thumbnail shows its poster, else the first picture, else nothing but the mark', async () => {
  const onThumbnailClick = vi.fn()
  const { host, props } = mountComponent(DomVideoPlayer, { src: wideClip, poster: '', onThumbnailClick })
  const picture = () => host.querySelector('img')?.getAttribute('src')
  await vi.waitFor(() => expect(picture()).toMatch(/^data:image\/jpeg/), 5000)
  host.querySelector<HTMLElement>('.thumbnail')!.click()
  expect(onThumbnailClick).toHaveBeenCalledOnce()

  props.poster = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>'
  await nextTick()
  expect(picture()).toBe(props.poster)
  Object.assign(props, { src: '/nowhere.webm', poster: '/nowhere.png' })
  await vi.waitFor(() => expect(picture()).toBeUndefined(), 5000)
})

test('a video over the whole screen plays at once and falls silent as soon as it is closed', async () => {
  const close = vi.fn()
  const { props } = mountComponent(VideoPreview, { src: wideClip, onClose: close })
  const video = await vi.waitUntil(() => document.querySelector('video'))
  await vi.waitFor(() => expect(video.paused).toBe(false), 5000)
  await press(document.body, '关闭')
  expect(close).toHaveBeenCalledOnce()
  props.src = ''
  await vi.waitFor(() => expect(video.paused).toBe(true))
  await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).toBeNull())
})
