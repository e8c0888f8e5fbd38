import { settings } from '../../settings'
import { provideNativeModule } from '../native'
import { findSavedFiles } from '../saved-files.native'
import { simulatedPhone } from '../simulated-phone'
import { isAndroid, plugins, type NetworkStatus } from './capacitor'

/** The page of the app that a link names; "" when it names none. */
function pageIn(link = ''): string {
  const path = link.startsWith(`${settings.serviceHost}/`) ? link.slice(settings.serviceHost.length) : ''
  return path.startsWith('/pages') ? path : ''
}

let openLink: ((page: string) => void) | undefined
/** Links that are tapped from now on. */
export const followLinks = (open: (page: string) => void): void => void (openLink = open)

function followNetwork({ connected, connectionType }: NetworkStatus): void {
  // How fast it is, the browser inside the frame knows better.
  simulatedPhone.network = !connected ? 'none' : connectionType === 'wifi' ? 'wifi' : null
}

/**
 * Android makes the page lower for the keyboard, on most phones; what the keyboard covers is its height without what the
 * page has lost. One px is left, for whoever asks whether it is open.
 */
function followKeyboard(): void {
  const fullHeights = new Map<number, number>()
  let height = 0
  function measure() {
    const full = Math.max(innerHeight, fullHeights.get(innerWidth) ?? 0)
    fullHeights.set(innerWidth, full)
    simulatedPhone.keyboard = height && Math.max(1, height - (full - innerHeight))
  }
  function resize(to: number) {
    height = to
    measure()
  }
  measure()
  window.addEventListener('resize', measure)
  plugins.Keyboard.addListener('keyboardWillShow', ({ keyboardHeight }) => resize(keyboardHeight))
  plugins.Keyboard.addListener('keyboardWillHide', () => resize(0))
}

/** Has the phone tell the app what happens around it. */
export async function connectPhone(): Promise<void> {
  // The browser's history leads through the app's pages, also here.
  plugins.App.addListener('backButton', () => history.back())
  // The link that starts the app comes here, too.
  plugins.App.addListener('appUrlOpen', ({ url }) => pageIn(url) && openLink?.(pageIn(url)))
  if (isAndroid) {
    followKeyboard()
    plugins.App.addListener('appStateChange', ({ isActive }) =>
      isActive ? simulatedPhone.show() : simulatedPhone.hide(),
    )
  } else {
    // There the state changes also for a question of the system's.
    plugins.App.addListener('pause', () => simulatedPhone.hide())
    plugins.App.addListener('resume', () => simulatedPhone.show())
  }
  plugins.Network.addListener('networkStatusChange', followNetwork)
  provideNativeModule('screen', {
    setFullScreen: (on: boolean) => void (on ? plugins.StatusBar.hide() : plugins.StatusBar.show()),
  })

  const [network, bar, launch] = await Promise.all([
    plugins.Network.getStatus(),
    plugins.StatusBar.getInfo(),
    plugins.App.getLaunchUrl(),
    findSavedFiles(),
  ])
  followNetwork(network)
  // iPhones tell it in the page's styles, and only there it follows a turned screen.
  if (isAndroid) simulatedPhone.statusBar = bar.height
  // The app opens what the address bar names. Later starts of this page are the app's own.
  if (pageIn(launch?.url) && history.length === 1) history.replaceState(null, '', pageIn(launch?.url))
}
