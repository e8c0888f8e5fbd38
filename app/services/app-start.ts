import { onAppShow } from '../shell/app-life'
import { onSystemThemeChange, disableVibration } from '../shell/system'
import { darkModeManager, initTabBarTheme } from './dark-mode'
import { openPendingLink } from './outside-links'
import {
  bindPushClientAfterLogin,
  hasPrivacyConsent,
  initPushClient,
  saveLaunchLink,
  listenPushMessages,
} from './push-client'
import { checkAndRefreshToken } from './request'
import { activateTracker } from './tracker'

const registerForPushMessages = () => void initPushClient().then(bindPushClientAfterLogin)

/** Sets the colours three times, because that fails while a page covers the tab bar, and a tab may be just opening. */
function restoreTabBarColors(): void {
  initTabBarTheme()
  setTimeout(initTabBarTheme, 100)
  setTimeout(initTabBarTheme, 300)
}

/** Starts push messages, usage events, dark mode and token renewal. Call it before the first page is shown. */
export function startServices(): void {
  if (hasPrivacyConsent()) activateTracker()
  listenPushMessages()
  saveLaunchLink()
  void initPushClient()
  onSystemThemeChange((theme) => darkModeManager.setMode(theme === 'dark'))
  setTimeout(initTabBarTheme, 100)
  // The splash page opens a pending link itself, so wait until it has done that.
  setTimeout(openPendingLink, 600)
  setTimeout(checkAndRefreshToken, 1000)
  disableVibration()
  onAppShow(registerForPushMessages)
  onAppShow(restoreTabBarColors)
  onAppShow(checkAndRefreshToken)
}
