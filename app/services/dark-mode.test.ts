import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { on } from '../services/events'
import { pageStack, startPages } from '../shell/page-stack'
import { simulatedPhone } from '../shell/simulated-phone'
import { storage } from '../shell/storage'
import { tabBar } from '../shell/tab-bar'
import { blankPage } from '../testing/mount'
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
  void startPages([{ path: 'page', title: '', tab, page: blankPage }], { entry: '/page' })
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

test('a change is stored, painted and told, past a listener that fails', async () => {
  const heard: unknown[] = []
  const stop = on('darkModeChanged', (dark) => heard.push(['event', dark]))
  const breaks = () => {
    throw new Error('broken')
  }
  const listens = (dark: boolean) => void heard.push(['listener', dark])
  darkModeManager.addListener(breaks)
  darkModeManager.addListener(listens)
  expect(darkModeManager.toggle()).toBe(true)
  await vi.advanceTimersByTimeAsync(0)
  expect(heard).toEqual([
    ['listener', true],
    ['event', true],
  ])
  expect(storage.get('dark_mode')).toBe(true)
  expect(useDarkMode().darkMode.value).toBe(true)
  expect(document.documentElement.dataset.theme).toBe('dark')
  expect(tabBar.style).toEqual(TABBAR_DARK_THEME)

  darkModeManager.removeListener(breaks)
  darkModeManager.removeListener(listens)
  stop()
  darkModeManager.toggle()
  expect(heard).toHaveLength(2)
})

test('the tab bar is painted as soon as it is in front again, or left alone after nine tries', async () => {
  const light = () => expect(tabBar.style).toEqual(TABBAR_LIGHT_THEME)
  initTabBarTheme()
  storage.set('dark_mode', 'true')
  openPage()
  initTabBarTheme()
  await vi.advanceTimersByTimeAsync(8 * 220)
  expect(vi.getTimerCount()).toBe(0)
  light()

  initTabBarTheme()
  await vi.advanceTimersByTimeAsync(500)
  openPage(0)
  light()
  await vi.advanceTimersByTimeAsync(220)
  expect(tabBar.style).toEqual(TABBAR_DARK_THEME)
})

test.each([
  [0, {}, '10px', 50],
  [24, { paddingTop: '24px' }, '24px', 74],
])('room for a status bar of %i px', (height, header, full, top) => {
  simulatedPhone.statusBar = height
  const frame = useDarkMode()
  expect(frame.$capsuleHeaderPad.value).toEqual(header)
  expect(frame.$capsuleFullPad.value).toEqual({ paddingTop: full })
  expect(frame.$capsuleTop.value).toBe(top)
  expect(useSafeArea().safeAreaTop.value).toBe(height + 44)
})
