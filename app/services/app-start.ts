import { onAppShow } from '../shell/app-life'
import { onSystemThemeChange, silenceVibration } from '../shell/system'
import { darkModeManager, initTabBarTheme } from './dark-mode'
import { openForgottenLink } from './outside-links'
import {
  bindPushClientAfterLogin,
  hasPrivacyConsent,
  initPushClient,
  keepLaunchLink,
  listenPushMessages,
} from './push-client'
import { checkAndRefreshToken } from './request'
import { activateTracker } from './tracker'

function handleShow(): void {
  void initPushClient().then(bindPushClientAfterLogin)
  // The tab bar may come into view only now, and the phone paints none that is covered.
  initTabBarTheme()
  setTimeout(initTabBarTheme, 100)
  setTimeout(initTabBarTheme, 300)
  void checkAndRefreshToken()
}

/** Starts what runs beside the pages; call it before the app is shown for the first time. */
export function startServices(): void {
  if (hasPrivacyConsent()) activateTracker()
  listenPushMessages()
  keepLaunchLink()
  void initPushClient()
  onSystemThemeChange((theme) => darkModeManager.setMode(theme === 'dark'))
  setTimeout(initTabBarTheme, 100)
  // By then the splash page has had its turn at it.
  setTimeout(openForgottenLink, 600)
  setTimeout(checkAndRefreshToken, 1000)
  silenceVibration()
  onAppShow(handleShow)
}
