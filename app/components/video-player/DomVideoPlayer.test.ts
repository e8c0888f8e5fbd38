import { afterEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { registerNativeModule } from '../../shell/native'
import { navigateBack } from '../../shell/page-stack'
import { mountComponent, unmountAll } from '../../testing/mount'
import { tallClip, wideClip } from './clips'
import DomVideoPlayer from './DomVideoPlayer.vue'
import { getSeekSeconds } from './useGestures'
import VideoPreview from './VideoPreview.vue'

afterEach(() => {
  unmountAll()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const EVENTS = ['Play', 'Pause', 'Ended', 'Error', 'Loadedmetadata', 'Durationchange', 'Ratechange', 'Back']

/** Opens a player and waits until it shows the first frame. Afterwards the test uses fake timers. */
async function openPlayer(props = {}) {
  const events: unknown[][] = []
  const listeners = EVENTS.map((name) => [
    `on${name}`,
    (...data: unknown[]) => events.push([name.toLowerCase(), ...data]),
  ])
  const player = mountComponent(DomVideoPlayer, {
    src: wideClip,
    thumbnail: false,
    ...Object.fromEntries(listeners),
    ...props,
  })
  player.host.style.cssText = 'width: 375px; height: 200px'
  await vi.waitFor(() => expect(events.at(-1)).toEqual(['pause']), 5000)
  const video = player.host.querySelector('video')!
  vi.useFakeTimers()
  return { ...player, events, video, press: (name: string) => press(player.host, name) }
}

const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

function press(host: HTMLElement, name: string) {
  const button = [...host.querySelectorAll('button')].find(
    (element) => (element.ariaLabel ?? element.textContent?.trim()) === name,
  )
  if (!button) throw new Error(`there is no button ${name}`)
  button.click()
  return nextTick()
}

function touch(host: HTMLElement, type: 'start' | 'move' | 'end', clientX = 100, clientY = 100, selector = '.surface') {
  const target = host.querySelector(selector)!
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
  ['in the page', 100, 100, false, 28.8],
  ['across the whole screen', 300, 100, false, 80],
  ['on a video of unknown length', -375, 0, false, -90],
  ['in full screen', 375, 600, true, 260],
  ['on a short video', 375, 20, true, 20],
])('converts the length of a swipe %s into seconds', (_, swipePixels, duration, isFullScreen, seconds) =>
  expect(getSeekSeconds(swipePixels, 375, duration, isFullScreen)).toBeCloseTo(seconds),
)

test('emits the events of a loaded video, shows its first frame without sound and pauses', async () => {
  const { events, video, host, instance } = await openPlayer()
  expect(events).toEqual([['loadedmetadata'], ['durationchange', expect.closeTo(20, 0)], ['play'], ['pause']])
  expect(video).toMatchObject({ paused: true, muted: false, controls: false })
  expect(host.textContent).toContain('00:20')

  instance.toSeek(10 as never)
  expect(video.currentTime).toBe(10)
  await touch(host, 'end', host.querySelector('.track')!.getBoundingClientRect().left, 0, '.track')
  expect(video.currentTime).toBe(0)
})

test('goes on playing if play() is called while the first frame is loading', async () => {
  const events: string[] = []
  const { host, instance } = mountComponent(DomVideoPlayer, {
    src: wideClip,
    thumbnail: false,
    muted: true,
    onPlay: () => events.push('play'),
  })
  await vi.waitFor(() => expect(events).toEqual(['play']), 5000)
  instance.play()
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(host.querySelector('video')!.paused).toBe(false)
})

test.each([
  ['plays or pauses once after two quick taps, at the second one', 299, [1, 1]],
  ['plays or pauses twice after two slow taps', 301, [1, 2]],
])('%s', async (_, pause, [callsAfterSecondTap, callsInTheEnd]) => {
  const { host } = await openPlayer()
  const plays = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  await tap(host)
  await pass(pause)
  await tap(host)
  expect(plays).toHaveBeenCalledTimes(callsAfterSecondTap)
  // Some browsers send this click after a touch.
  host.querySelector<HTMLElement>('.surface')!.click()
  await pass(1000)
  expect(plays).toHaveBeenCalledTimes(callsInTheEnd)
})

test('plays at double speed during a long press, then at the chosen speed again', async () => {
  const { host, video } = await openPlayer({ playbackRate: 1.5 })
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

test('moves to another position after a horizontal swipe, but not after a vertical one', async () => {
  const { host, video } = await openPlayer()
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

test('leaves the full screen with the back button unless it is locked, and restores the status bar', async () => {
  const setFullScreen = vi.fn()
  registerNativeModule('screen', { setFullScreen })
  const { host, events, press } = await openPlayer({ title: '鱼缸' })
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
  expect(events.at(-1)).toEqual(['back'])
  await press('全屏')
  unmountAll()
  expect(setFullScreen).toHaveBeenLastCalledWith(false)
  await expect(navigateBack()).rejects.toThrow()
})

test('does not rotate the player if the phone changes the orientation of the screen', async () => {
  const lock = vi.fn(async () => {})
  vi.spyOn(screen, 'orientation', 'get').mockReturnValue({ lock } as never)
  const { host, press } = await openPlayer()
  await press('全屏')
  await pass(0)
  expect(lock).toHaveBeenCalledWith('landscape-primary')
  expect(host.querySelector('.turned')).toBeNull()
  unmountAll()
  expect(lock).toHaveBeenLastCalledWith('portrait-primary')
})

test('uses the speed and fit that were chosen in full screen, also after the end of the video', async () => {
  const { host, video, press, instance } = await openPlayer({ muted: true })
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

test('loads a new source, and keeps the video after an empty one until remove() is called', async () => {
  const { host, props, video, instance, events } = await openPlayer()
  vi.useRealTimers()
  Object.assign(props, { src: '' })
  await nextTick()
  expect(video.currentSrc).toContain(wideClip)

  Object.assign(props, { src: tallClip })
  await nextTick()
  expect(host.querySelector('.loading')).not.toBeNull()
  await vi.waitFor(() => expect(events).toHaveLength(8), 5000)
  expect(host.querySelector('video')).toBe(video)
  expect(video.videoHeight).toBe(320)
  expect([...host.querySelectorAll('button')].map((button) => button.ariaLabel)).not.toContain('全屏')

  instance.remove()
  await vi.waitFor(() => expect(video.networkState).toBe(HTMLMediaElement.NETWORK_EMPTY))
})

test('shows the poster as thumbnail, or else the first frame, or else only the play icon', async () => {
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

test('VideoPreview plays the video at once and pauses it as soon as it closes', async () => {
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
