import { computed, ref } from 'vue'
import { settings } from '../settings'
import { setStatusBarColor, quitApp, setScreenOrientation, type Orientation } from './app-window'
import { findNativeModule } from './native'
import type { WideScreenRule } from './page-stack'
import { simulatedPhone } from './simulated-phone'

const windowSize = ref({ width: window.innerWidth, height: window.innerHeight })
window.addEventListener('resize', () => {
  windowSize.value = { width: window.innerWidth, height: window.innerHeight }
})

/** Measures how many px the status bar or the home indicator covers. Only CSS knows that. */
function measureSafeArea(side: 'top' | 'bottom'): number {
  const probe = document.createElement('div')
  probe.style.cssText = `position:fixed;visibility:hidden;height:env(safe-area-inset-${side},0px)`
  document.documentElement.append(probe)
  const height = probe.offsetHeight
  probe.remove()
  return height
}
const safeArea = { top: measureSafeArea('top'), bottom: measureSafeArea('bottom') }

/** Width and height of the window in px. */
export const screenSize = computed(() => windowSize.value)

const keyboardOverlap = ref(0)
function updateKeyboardOverlap() {
  const { height, offsetTop, scale } = window.visualViewport!
  keyboardOverlap.value = scale === 1 ? Math.max(0, window.innerHeight - height - offsetTop) : 0
}
// Also listens for scrolling, because the browser may move the page up to show a field above the keyboard.
for (const change of ['resize', 'scroll']) window.visualViewport?.addEventListener(change, updateKeyboardOverlap)
/** Height in px of the part of the page that the on-screen keyboard covers. */
export const keyboardHeight = computed(() => simulatedPhone.keyboard ?? keyboardOverlap.value)

/**
 * Whether only one finger touches the screen and the page is not zoomed. Otherwise the gesture moves the zoomed page.
 */
export const isSingleTouch = (touches: TouchList): boolean =>
  touches.length === 1 && (window.visualViewport?.scale ?? 1) === 1

/** Height of the phone's status bar in px. */
export const statusBarHeight = computed(() => simulatedPhone.statusBar || safeArea.top)

export interface SystemInfo {
  platform: string
  osName: string
  osVersion: string
  /** Name and version of the operating system. */
  system: string
  language: string
  brand: string
  model: string
  deviceId: string
  windowWidth: number
  windowHeight: number
  screenWidth: number
  screenHeight: number
  statusBarHeight: number
  safeAreaBottom: number
}

export function systemInfo(): SystemInfo {
  const { userAgent, language } = navigator
  const osVersion = userAgent.match(/(?:Android|OS|Mac OS X) ([\d._]+)/)?.[1]?.replaceAll('_', '.') ?? ''
  const model = userAgent.match(/Android [^;]+; ([^;)]+)/)?.[1] ?? userAgent.match(/iPhone|iPad|Macintosh/)?.[0] ?? ''
  const { platform } = simulatedPhone
  return {
    platform,
    osName: platform,
    osVersion,
    system: `${platform} ${osVersion}`.trim(),
    language,
    brand: '',
    model,
    deviceId: '',
    windowWidth: windowSize.value.width,
    windowHeight: windowSize.value.height,
    screenWidth: screen.width,
    screenHeight: screen.height,
    statusBarHeight: statusBarHeight.value,
    safeAreaBottom: safeArea.bottom,
  }
}

/**
 * Returns the size of the unit `rpx` in px: 1/750 of the screen width. On screens wider than `above` px it is 1/750 of
 * `width` instead.
 */
export function getPxPerRpx(wideScreenRule: WideScreenRule): number {
  const { width } = windowSize.value
  return (width > wideScreenRule.above ? wideScreenRule.width : width) / 750
}

/** Switches the app to dark or light colours. They are defined in `styles/`. */
export function applyTheme(isDark: boolean): void {
  document.documentElement.dataset.theme = isDark ? 'dark' : 'light'
  setStatusBarColor(isDark ? '#1B2F29' : '#DDF1DE')
}

/** Adds a listener that runs when the phone changes to dark or light mode. */
export function onSystemThemeChange(listener: (theme: 'dark' | 'light') => void): void {
  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', ({ matches }) =>
    listener(matches ? 'dark' : 'light'),
  )
}

/** Locks the screen to an orientation. Resolves to false if that is not possible. */
export const lockOrientation = (orientation: Orientation): Promise<boolean> =>
  setScreenOrientation(orientation).then(
    () => true,
    () => false,
  )

let pageOrientation: Orientation = 'portrait-primary'

/** Sets the orientation of the visible page. A video may change it for a while with `lockOrientation`. */
export function setPageOrientation(orientation: Orientation): void {
  pageOrientation = orientation
  void lockOrientation(pageOrientation)
}

/** Returns to the orientation of the visible page. */
export const restorePageOrientation = (): void => void lockOrientation(pageOrientation)

/** Hides or shows the status bar. Works only in the packaged app, because browsers keep their bars. */
export const setFullScreen = (isFullScreen: boolean): void =>
  findNativeModule<{ setFullScreen(on: boolean): void }>('screen')?.setFullScreen(isFullScreen)

let isVibrationDisabled = false
/** Turns vibration off for the whole app. `vibrateShort` then does nothing. */
export const disableVibration = (): void => void (isVibrationDisabled = true)
export const vibrateShort = (): void => void (isVibrationDisabled || navigator.vibrate?.(15))

/** Copies a text to the clipboard. */
export async function copyText(text: string): Promise<void> {
  try {
    return await navigator.clipboard.writeText(text)
  } catch {
    // Some browsers allow no access to the clipboard, and none does without https. Copying selected text still works.
  }
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true
  document.body.append(field)
  field.select()
  const isCopied = document.execCommand('copy')
  field.remove()
  if (!isCopied) throw new Error('setClipboardData:fail')
}

/** Opens a URL in the phone's browser. Returns false if it is not an http or https URL. */
export function openInBrowser(url: string): boolean {
  try {
    const { protocol, href } = new URL(url, settings.serviceHost)
    if (protocol !== 'https:' && protocol !== 'http:') return false
    window.open(href, '_blank', 'noopener')
    return true
  } catch {
    return false
  }
}

/** Milliseconds to wait until another app has opened a link. */
const APP_OPEN_TIMEOUT_MS = 1500

/** Opens a link such as "market://…" in the app that it belongs to. Resolves to false if no app opens it. */
export function openAppLink(link: string): Promise<boolean> {
  if (/^https?:/.test(link)) return Promise.resolve(openInBrowser(link))
  return new Promise((resolve) => {
    const stopWaitingForOtherApp = (isAppOpened: boolean) => {
      clearTimeout(timer)
      window.removeEventListener('blur', reportOtherAppOpened)
      resolve(isAppOpened)
    }
    const reportOtherAppOpened = () => stopWaitingForOtherApp(true)
    const timer = setTimeout(stopWaitingForOtherApp, APP_OPEN_TIMEOUT_MS, false)
    window.addEventListener('blur', reportOtherAppOpened)
    location.assign(link)
  })
}

/** Describes and controls the installed app. */
export const runtime = {
  packageId: settings.packageId as string | null,
  version: settings.version as string | undefined,
  /** Number of the version. Some phones report it as text. */
  versionCode: settings.versionCode as number | string | undefined,
  quitApp,
  restartApp(): void {
    location.assign('/')
  },
  /** Shows a number on the app's icon. 0 removes it. Some phones don't support this. */
  setBadge(count: number): void {
    navigator.setAppBadge?.(count).catch(() => {})
  },
}

/**
 * The phone's own privacy prompt. On phones without one, reading it returns false and setting it has no effect.
 */
export const privacyPrompt = {
  isPrivacyPolicyAccepted: (): boolean => simulatedPhone.privacyAgreed === true,
  setPrivacyPolicyAccepted(isAccepted: boolean): void {
    if (simulatedPhone.privacyAgreed !== null) simulatedPhone.privacyAgreed = isAccepted
  },
}

/** Plays a short sound file of the app. Rejects if the phone does not allow it. */
export async function playSound(path: string): Promise<void> {
  await new Audio(path).play()
}
