import { computed, ref } from 'vue'
import { settings } from '../settings'
import { paintSystemBar, quitApp, turnScreen, type Orientation } from './frame'
import { nativeModule } from './native'
import { simulatedPhone } from './simulated-phone'

const windowSize = ref({ width: window.innerWidth, height: window.innerHeight })
window.addEventListener('resize', () => {
  windowSize.value = { width: window.innerWidth, height: window.innerHeight }
})

/** Reads one of the screen's safe-area insets, which only CSS knows. */
function inset(side: 'top' | 'bottom'): number {
  const probe = document.createElement('div')
  probe.style.cssText = `position:fixed;visibility:hidden;height:env(safe-area-inset-${side},0px)`
  document.documentElement.append(probe)
  const height = probe.offsetHeight
  probe.remove()
  return height
}
const insets = { top: inset('top'), bottom: inset('bottom') }

/** Width and height in px; changes with the window. */
export const screenSize = computed(() => windowSize.value)

const coveredBelow = ref(0)
function measureKeyboard() {
  const { height, offsetTop, scale } = window.visualViewport!
  coveredBelow.value = scale === 1 ? Math.max(0, window.innerHeight - height - offsetTop) : 0
}
// The browser may also push the page up to show a field.
for (const change of ['resize', 'scroll']) window.visualViewport?.addEventListener(change, measureKeyboard)
/** px at the bottom that the on-screen keyboard lies over. */
export const keyboardHeight = computed(() => simulatedPhone.keyboard ?? coveredBelow.value)

/** One finger on a picture that is not enlarged; otherwise it is the picture that the fingers move. */
export const touchesAlone = (touches: TouchList): boolean =>
  touches.length === 1 && (window.visualViewport?.scale ?? 1) === 1

export const statusBarHeight = computed(() => simulatedPhone.statusBar || insets.top)

export interface SystemInfo {
  platform: string
  osName: string
  osVersion: string
  /** Name and version of the system in one text. */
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
    safeAreaBottom: insets.bottom,
  }
}

/** px of one design unit (1/750 of the width) on a page with a rule of its own: as if `width` wide above `above`. */
export function unitSize(base: { width: number; above: number }): number {
  const { width } = windowSize.value
  return (width > base.above ? base.width : width) / 750
}

/** Dark or light surfaces; the colours themselves stand in `styles/`. */
export function setAppearance(dark: boolean): void {
  document.documentElement.dataset.theme = dark ? 'dark' : 'light'
  paintSystemBar(dark ? '#1B2F29' : '#DDF1DE')
}

/** Hears "dark" or "light" when the phone's own theme changes. */
export function onSystemThemeChange(listener: (theme: 'dark' | 'light') => void): void {
  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', ({ matches }) =>
    listener(matches ? 'dark' : 'light'),
  )
}

/** False where the screen cannot be locked. */
export const lockOrientation = (orientation: Orientation): Promise<boolean> =>
  turnScreen(orientation).then(
    () => true,
    () => false,
  )

let resting: Orientation = 'portrait-primary'

/** How the page in front stands; a video may turn the screen for a while. */
export function setRestingOrientation(orientation: Orientation): void {
  resting = orientation
  void lockOrientation(resting)
}

/** The screen stands again as the page wants it. */
export const unlockOrientation = (): void => void lockOrientation(resting)

/** Hides the status bar. Only the native frame can; a browser keeps its bars. */
export const setFullScreen = (on: boolean): void =>
  nativeModule<{ setFullScreen(on: boolean): void }>('screen')?.setFullScreen(on)

let vibrationSilenced = false
/** No page makes the phone vibrate from now on; asking for it stays harmless. */
export const silenceVibration = (): void => void (vibrationSilenced = true)
export const vibrateShort = (): void => void (vibrationSilenced || navigator.vibrate?.(15))

export async function copyText(text: string): Promise<void> {
  try {
    return await navigator.clipboard.writeText(text)
  } catch {
    // Some keep it from apps, and all from pages that came over plain http; what is selected can be copied all the same.
  }
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true
  document.body.append(field)
  field.select()
  const copied = document.execCommand('copy')
  field.remove()
  if (!copied) throw new Error('setClipboardData:fail')
}

/** Opens an address in the system's browser; anything but http and https is refused. */
export function openExternal(address: string): boolean {
  try {
    const { protocol, href } = new URL(address, settings.serviceHost)
    if (protocol !== 'https:' && protocol !== 'http:') return false
    window.open(href, '_blank', 'noopener')
    return true
  } catch {
    return false
  }
}

/** ms within which another app comes to the front, if there is one for the link. */
const HANDOVER = 1500

/** Hands a link such as "market://…" to the app that it belongs to; false when none takes it. */
export function openOtherApp(link: string): Promise<boolean> {
  if (/^https?:/.test(link)) return Promise.resolve(openExternal(link))
  return new Promise((resolve) => {
    const end = (isTaken: boolean) => {
      clearTimeout(timer)
      window.removeEventListener('blur', taken)
      resolve(isTaken)
    }
    const taken = () => end(true)
    const timer = setTimeout(end, HANDOVER, false)
    window.addEventListener('blur', taken)
    location.assign(link)
  })
}

/** The app as the phone has it installed. */
export const runtime = {
  packageId: settings.packageId as string | null,
  version: settings.version as string | undefined,
  /** Some phones report it as text. */
  versionCode: settings.versionCode as number | string | undefined,
  quit: quitApp,
  restart(): void {
    location.assign('/')
  },
  /** The number on the app's icon; 0 takes it away. A phone without such numbers does nothing. */
  setBadge(count: number): void {
    navigator.setAppBadge?.(count).catch(() => {})
  },
}

/** The phone's own privacy prompt. Where there is none, `agreed` is false and answering does nothing. */
export const privacyPrompt = {
  agreed: (): boolean => simulatedPhone.privacyAgreed === true,
  answer(agreed: boolean): void {
    if (simulatedPhone.privacyAgreed !== null) simulatedPhone.privacyAgreed = agreed
  },
}

/** Plays a short packaged sound; a phone that refuses stays silent. */
export async function playSound(path: string): Promise<void> {
  await new Audio(path).play()
}
