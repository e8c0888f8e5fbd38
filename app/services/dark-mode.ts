import { computed, ref } from 'vue'
import { emit } from '../services/events'
import { createListeners } from '../shell/listeners'
import { log } from '../shell/log'
import { storage } from '../shell/storage'
import { screenSize, applyTheme, statusBarHeight } from '../shell/system'
import { setTabBarStyle, tabBar, type TabBarStyle } from '../shell/tab-bar'

export const TABBAR_LIGHT_THEME: TabBarStyle = {
  color: '#999999',
  selectedColor: '#51B459',
  backgroundColor: '#FFFFFF',
  borderStyle: 'white',
}
export const TABBAR_DARK_THEME: TabBarStyle = {
  color: '#a0aec0',
  selectedColor: '#63C56B',
  backgroundColor: '#2d3748',
  borderStyle: 'black',
}

const MAX_RETRIES = 8
const getTabBarTheme = (dark: boolean) => (dark ? TABBAR_DARK_THEME : TABBAR_LIGHT_THEME)

/** Sets the colours of the tab bar. This fails while a page covers the tab bar, so it is retried for two seconds. */
export async function applyTabBarTheme(dark: boolean, attempt = 0): Promise<void> {
  try {
    await setTabBarStyle(getTabBarTheme(dark))
  } catch (error) {
    if (!String(error).includes('not TabBar page')) log('error', 'services/dark-mode', '❌ TabBar 主题切换失败:', error)
    else if (attempt < MAX_RETRIES) setTimeout(() => void applyTabBarTheme(dark, attempt + 1), 220)
  }
}

/** Sets the colours of the tab bar from the stored mode. Call it when the tab bar becomes visible. */
export const initTabBarTheme = (): void =>
  void applyTabBarTheme([true, 'true', 1, '1'].includes(storage.get('dark_mode') as string))

const isDark = ref(storage.get('dark_mode') === true)
applyTheme(isDark.value)
// Sets the first colours directly, because `setTabBarStyle` fails while no tab page is visible.
tabBar.style = getTabBarTheme(isDark.value)

const listeners = createListeners<boolean>('services/dark-mode')

const isDarkModeOn = (): boolean => isDark.value
function setDarkMode(isOn: boolean): void {
  isDark.value = isOn
  applyTheme(isOn)
  if (!storage.trySet('dark_mode', isOn)) log('error', 'services/dark-mode', '保存夜间模式设置失败')
  void applyTabBarTheme(isOn)
  listeners.notify(isOn)
  emit('darkModeChanged', isOn)
}
/** Changes between light and dark mode. Returns true if the new mode is dark. */
function toggleDarkMode(): boolean {
  setDarkMode(!isDark.value)
  return isDark.value
}

/** Stores and changes the display mode. Components read it with `useDarkMode`. */
export const darkModeManager = {
  get isDark() {
    return isDark.value
  },
  getMode: isDarkModeOn,
  setMode: setDarkMode,
  toggle: toggleDarkMode,
  addListener: listeners.add,
  removeListener: listeners.remove,
  notifyListeners: (): void => listeners.notify(isDark.value),
}

const darkMode = computed(() => isDark.value)
const getTopPaddingStyle = (px: number) => ({ paddingTop: `${px}px` })
const $capsuleHeaderPad = computed(() => (statusBarHeight.value ? getTopPaddingStyle(statusBarHeight.value) : {}))
const $capsuleFullPad = computed(() => getTopPaddingStyle(statusBarHeight.value || 10))
/** Distance in px from the top of the screen to elements that float below a header. */
const $capsuleTop = computed(() => statusBarHeight.value + (screenSize.value.width > 650 ? 80 : 50))

/** The display mode, and the padding that a page with a custom header needs below the phone's status bar. */
export const useDarkMode = () => ({ darkMode, statusBarHeight, $capsuleHeaderPad, $capsuleFullPad, $capsuleTop })

const NAVIGATION_BAR_HEIGHT = 44
const navigationBarHeight = ref(NAVIGATION_BAR_HEIGHT)
const safeAreaTop = computed(() => statusBarHeight.value + NAVIGATION_BAR_HEIGHT)

/** Height in px of the status bar and of a standard header, for pages that draw their own. */
export const useSafeArea = () => ({ statusBarHeight, navigationBarHeight, safeAreaTop })
