import { computed, ref } from 'vue'
import { emit } from '../services/events'
import { createListeners } from '../shell/listeners'
import { log } from '../shell/log'
import { storage } from '../shell/storage'
import { screenSize, setAppearance, statusBarHeight } from '../shell/system'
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

const MOST_RETRIES = 8
const tabBarTheme = (dark: boolean) => (dark ? TABBAR_DARK_THEME : TABBAR_LIGHT_THEME)

/** Paints the tab bar. The phone refuses while another page covers it, so this tries for about two seconds. */
export async function applyTabBarTheme(dark: boolean, attempt = 0): Promise<void> {
  try {
    await setTabBarStyle(tabBarTheme(dark))
  } catch (error) {
    if (!String(error).includes('not TabBar page')) log('error', 'services/dark-mode', '❌ TabBar 主题切换失败:', error)
    else if (attempt < MOST_RETRIES) setTimeout(() => void applyTabBarTheme(dark, attempt + 1), 220)
  }
}

/** Paints the tab bar as the stored mode says; for whoever brings it into view. */
export const initTabBarTheme = (): void =>
  void applyTabBarTheme([true, 'true', 1, '1'].includes(storage.get('dark_mode') as string))

const isDark = ref(storage.get('dark_mode') === true)
setAppearance(isDark.value)
// Its first colours are the app's own; only later ones need the phone's leave.
tabBar.style = tabBarTheme(isDark.value)

const listeners = createListeners<boolean>('services/dark-mode')

/** The one owner of the display mode. Screens take it from `useDarkMode`; the colours follow by themselves. */
export const darkModeManager = {
  get isDark() {
    return isDark.value
  },
  getMode: (): boolean => isDark.value,
  setMode(dark: boolean): void {
    isDark.value = dark
    setAppearance(dark)
    if (!storage.trySet('dark_mode', dark)) log('error', 'services/dark-mode', '保存夜间模式设置失败')
    void applyTabBarTheme(dark)
    listeners.tell(dark)
    emit('darkModeChanged', dark)
  },
  toggle(): boolean {
    darkModeManager.setMode(!isDark.value)
    return isDark.value
  },
  addListener: listeners.add,
  removeListener: listeners.remove,
  notifyListeners: (): void => listeners.tell(isDark.value),
}

const darkMode = computed(() => isDark.value)
const paddingTop = (px: number) => ({ paddingTop: `${px}px` })
const $capsuleHeaderPad = computed(() => (statusBarHeight.value ? paddingTop(statusBarHeight.value) : {}))
const $capsuleFullPad = computed(() => paddingTop(statusBarHeight.value || 10))
/** px from the top of the screen to what floats below a header. */
const $capsuleTop = computed(() => statusBarHeight.value + (screenSize.value.width > 650 ? 80 : 50))

/** The display mode, and the room that a header of its own leaves for the phone's status bar. */
export const useDarkMode = () => ({ darkMode, statusBarHeight, $capsuleHeaderPad, $capsuleFullPad, $capsuleTop })

const NAVIGATION_BAR = 44
const navigationBarHeight = ref(NAVIGATION_BAR)
const safeAreaTop = computed(() => statusBarHeight.value + NAVIGATION_BAR)

/** px that a header of the usual height takes. */
export const useSafeArea = () => ({ statusBarHeight, navigationBarHeight, safeAreaTop })
