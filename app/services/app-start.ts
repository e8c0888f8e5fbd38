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

function resumeServices(): void {
  void initPushClient().then(bindPushClientAfterLogin)
  // Tries three times, because the tab bar can't be styled while a page covers it, and a tab may be just opening.
  initTabBarTheme()
  setTimeout(initTabBarTheme, 100)
  setTimeout(initTabBarTheme, 300)
  void checkAndRefreshToken()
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
  onAppShow(resumeServices)
}
