import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { overlays, hideToast } from '../../shell/overlays'
import { simulatedPhone } from '../../shell/simulated-phone'
import { storage } from '../../shell/storage'
import { mountPage } from '../../testing/mount'
import SplashSettingsPage from './SplashSettingsPage.vue'

beforeEach(hideToast)
afterEach(() => void (simulatedPhone.picks = null))

async function choose(width: number, height: number) {
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('2d')
  simulatedPhone.picks = [new File([await canvas.convertToBlob()], 'a.png')]
}

async function open() {
  const { host } = mountPage(SplashSettingsPage)
  await vi.waitFor(() => expect(host.textContent).toContain('保存设置'))
  const tap = (name: string) =>
    [...host.querySelectorAll('button')].find((button) => button.textContent!.includes(name))!.click()
  const ticked = () => [...host.querySelectorAll('[aria-pressed]')].map((tile) => tile.ariaPressed)
  return { host, tap, ticked }
}

test.each([
  [720, 1280, '上传成功', 2],
  [719, 1280, '图片尺寸过小', 1],
  [720, 1279, '图片尺寸过小', 1],
])('a picture of %i by %i: %s', async (width, height, toast, count) => {
  await choose(width, height)
  const { host, tap } = await open()
  tap('上传自定义启动图')
  await vi.waitFor(() => expect(overlays.toast?.title).toBe(toast), 5000)
  expect(host.textContent).toContain(`共 ${count} 张`)
})

test('a saved photo is remembered, but its tile is gone at the next visit', async () => {
  await choose(1080, 1920)
  const first = await open()
  first.tap('上传自定义启动图')
  await vi.waitFor(() => expect(first.ticked()).toEqual(['false', 'true']), 5000)
  expect(storage.get('splash_image_index')).toBeUndefined()
  first.tap('保存设置')
  expect(storage.get('splash_image_index')).toBe(1)
  expect(storage.get('splash_image_path')).toMatch(/^blob:/)

  const second = await open()
  expect(second.ticked()).toEqual(['false'])
  expect(second.host.querySelector('.current')!.textContent).toContain('默认启动图')
})
