import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { overlays, hideToast } from '../../shell/overlays'
import { simulatedPhone } from '../../shell/simulated-phone'
import { storage } from '../../shell/storage'
import { mountPage } from '../../testing/mount'
import SplashSettingsPage from './SplashSettingsPage.vue'

beforeEach(hideToast)
afterEach(() => void (simulatedPhone.picks = null))

async function choosePhoto(width: number, height: number) {
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('2d')
  simulatedPhone.picks = [new File([await canvas.convertToBlob()], 'a.png')]
}

async function openPage() {
  const { host } = mountPage(SplashSettingsPage)
  await vi.waitFor(() => expect(host.textContent).toContain('保存设置'))
  const tap = (name: string) =>
    [...host.querySelectorAll('button')].find((button) => button.textContent!.includes(name))!.click()
  const getPressedStates = () => [...host.querySelectorAll('[aria-pressed]')].map((tile) => tile.ariaPressed)
  return { host, tap, getPressedStates }
}

test.each([
  [720, 1280, '上传成功', 2],
  [719, 1280, '图片尺寸过小', 1],
  [720, 1279, '图片尺寸过小', 1],
])('checks the size of a picture with %i × %i pixels: %s', async (width, height, toast, count) => {
  await choosePhoto(width, height)
  const { host, tap } = await openPage()
  tap('上传自定义启动图')
  await vi.waitFor(() => expect(overlays.toast?.title).toBe(toast), 5000)
  expect(host.textContent).toContain(`共 ${count} 张`)
})

test('saves the selected photo, but no longer offers it at the next visit', async () => {
  await choosePhoto(1080, 1920)
  const firstVisit = await openPage()
  firstVisit.tap('上传自定义启动图')
  await vi.waitFor(() => expect(firstVisit.getPressedStates()).toEqual(['false', 'true']), 5000)
  expect(storage.get('splash_image_index')).toBeUndefined()
  firstVisit.tap('保存设置')
  expect(storage.get('splash_image_index')).toBe(1)
  expect(storage.get('splash_image_path')).toMatch(/^blob:/)

  const secondVisit = await openPage()
  expect(secondVisit.getPressedStates()).toEqual(['false'])
  expect(secondVisit.host.querySelector('.current')!.textContent).toContain('默认启动图')
})
