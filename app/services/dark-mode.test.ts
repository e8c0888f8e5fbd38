import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { on } from '../services/events'
import { pageStack, startRouter } from '../shell/page-stack'
import { simulatedPhone } from '../shell/simulated-phone'
import { storage } from '../shell/storage'
import { tabBar } from '../shell/tab-bar'
import { loadBlankPage } from '../testing/mount'
import {
  darkModeManager,
  initTabBarTheme,
  TABBAR_DARK_THEME,
  TABBAR_LIGHT_THEME,
  useDarkMode,
  useSafeArea,
} from './dark-mode'

function openPage(tab?: number) {
  pageStack.splice(0)
  history.replaceState(null, '', '/')
  void startRouter([{ path: 'page', title: '', tab, loadComponent: loadBlankPage }], { entry: '/page' })
}

beforeEach(() => {
  vi.useFakeTimers()
  openPage(0)
})
afterEach(async () => {
  darkModeManager.setMode(false)
  await vi.runAllTimersAsync()
  vi.useRealTimers()
})

test('stores and applies a new mode, and notifies all listeners even if one of them throws', async () => {
  const received: unknown[] = []
  const stop = on('darkModeChanged', (dark) => received.push(['event', dark]))
  const throwingListener = () => {
    throw new Error('broken')
  }
  const workingListener = (dark: boolean) => void received.push(['listener', dark])
  darkModeManager.addListener(throwingListener)
  darkModeManager.addListener(workingListener)
  expect(darkModeManager.toggle()).toBe(true)
  await vi.advanceTimersByTimeAsync(0)
  expect(received).toEqual([
    ['listener', true],
    ['event', true],
  ])
  expect(storage.get('dark_mode')).toBe(true)
  expect(useDarkMode().darkMode.value).toBe(true)
  expect(document.documentElement.dataset.theme).toBe('dark')
  expect(tabBar.style).toEqual(TABBAR_DARK_THEME)

  darkModeManager.removeListener(throwingListener)
  darkModeManager.removeListener(workingListener)
  stop()
  darkModeManager.toggle()
  expect(received).toHaveLength(2)
})

test('tries to style the tab bar until it is visible, at most nine times', async () => {
  const expectLight = () => expect(tabBar.style).toEqual(TABBAR_LIGHT_THEME)
  initTabBarTheme()
  storage.set('dark_mode', 'true')
  openPage()
  initTabBarTheme()
  await vi.advanceTimersByTimeAsync(8 * 220)
  expect(vi.getTimerCount()).toBe(0)
  expectLight()

  initTabBarTheme()
  await vi.advanceTimersByTimeAsync(500)
  openPage(0)
  expectLight()
  await vi.advanceTimersByTimeAsync(220)
  expect(tabBar.style).toEqual(TABBAR_DARK_THEME)
})

test.each([
  [0, {}, '10px', 50],
  [24, { paddingTop: '24px' }, '24px', 74],
])('returns the padding for a status bar of %i px', (height, header, full, top) => {
  simulatedPhone.statusBar = height
  const layout = useDarkMode()
  expect(layout.$capsuleHeaderPad.value).toEqual(header)
  expect(layout.$capsuleFullPad.value).toEqual({ paddingTop: full })
  expect(layout.$capsuleTop.value).toBe(top)
  expect(useSafeArea().safeAreaTop.value).toBe(height + 44)
})
