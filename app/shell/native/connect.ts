import { settings } from '../../settings'
import { registerNativeModule } from '../native'
import { updateSavedFilesPath } from '../saved-files.native'
import { simulatedPhone } from '../simulated-phone'
import { isAndroid, plugins, type NetworkStatus } from './capacitor'

/** Returns the path of the page that a link opens, or an empty text if the link does not belong to the app. */
function getPagePathFromLink(link = ''): string {
  const path = link.startsWith(`${settings.serviceHost}/`) ? link.slice(settings.serviceHost.length) : ''
  return path.startsWith('/pages') ? path : ''
}

let linkListener: ((page: string) => void) | undefined
/** Sets the function that runs when the user taps a link to a page of the app. */
export const onLinkOpened = (listener: (page: string) => void): void => void (linkListener = listener)

function updateNetworkType({ connected, connectionType }: NetworkStatus): void {
  // With null the app asks the browser, which knows the speed of mobile networks.
  simulatedPhone.network = !connected ? 'none' : connectionType === 'wifi' ? 'wifi' : null
}

/**
 * Updates how much of the page the keyboard covers. Most Android phones make the page shorter for the keyboard, so that
 * part of its height is subtracted. The result is at least 1 while the keyboard is open, because other code checks for
 * that.
 */
function trackKeyboard(): void {
  const fullHeights = new Map<number, number>()
  let height = 0
  function updateKeyboardOverlap() {
    const fullHeight = Math.max(innerHeight, fullHeights.get(innerWidth) ?? 0)
    fullHeights.set(innerWidth, fullHeight)
    simulatedPhone.keyboard = height && Math.max(1, height - (fullHeight - innerHeight))
  }
  function setKeyboardHeight(newHeight: number) {
    height = newHeight
    updateKeyboardOverlap()
  }
  updateKeyboardOverlap()
  window.addEventListener('resize', updateKeyboardOverlap)
  plugins.Keyboard.addListener('keyboardWillShow', ({ keyboardHeight }) => setKeyboardHeight(keyboardHeight))
  plugins.Keyboard.addListener('keyboardWillHide', () => setKeyboardHeight(0))
}

/** Passes events and data of the real phone to the app. Must run before the app starts. */
export async function forwardPhoneEventsToApp(): Promise<void> {
  // The packaged app also has a browser history with one entry for each open page.
  plugins.App.addListener('backButton', () => history.back())
  // This event also occurs for the link that has started the app. There is no listener yet then.
  plugins.App.addListener(
    'appUrlOpen',
    ({ url }) => getPagePathFromLink(url) && linkListener?.(getPagePathFromLink(url)),
  )
  if (isAndroid) {
    trackKeyboard()
    plugins.App.addListener('appStateChange', ({ isActive }) =>
      isActive ? simulatedPhone.showApp() : simulatedPhone.hideApp(),
    )
  } else {
    // On iPhones, `appStateChange` also occurs when the system shows a dialog above the app.
    plugins.App.addListener('pause', () => simulatedPhone.hideApp())
    plugins.App.addListener('resume', () => simulatedPhone.showApp())
  }
  plugins.Network.addListener('networkStatusChange', updateNetworkType)
  registerNativeModule('screen', {
    setFullScreen: (on: boolean) => void (on ? plugins.StatusBar.hide() : plugins.StatusBar.show()),
  })

  const [network, bar, launch] = await Promise.all([
    plugins.Network.getStatus(),
    plugins.StatusBar.getInfo(),
    plugins.App.getLaunchUrl(),
    updateSavedFilesPath(),
  ])
  updateNetworkType(network)
  // On iPhones, the page measures the status bar itself. Only that value changes when the screen rotates.
  if (isAndroid) simulatedPhone.statusBar = bar.height
  // Puts the page of the link into the address bar, where the app reads its first page. Not after a reload of the app.
  if (getPagePathFromLink(launch?.url) && history.length === 1)
    history.replaceState(null, '', getPagePathFromLink(launch?.url))
}
