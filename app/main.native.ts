/**
 * Starts the packaged app on phones. In a browser, `main.ts` starts the app. On Android this file first asks the user
 * to accept the privacy policy. Until then it doesn't load the app or read any data from the phone.
 */
import './styles/tokens.css'
import './styles/base.css'
import './styles/parts.css'
import './styles/opening.css'
import { createApp } from 'vue'
import PrivacyPrompt from './components/dialogs/PrivacyPrompt.vue'
import { isAndroid, plugins } from './shell/native/capacitor'
import { storage } from './shell/storage'

/**
 * The phone shows its own start screen until the page can show the same picture. This must not wait for an animation
 * frame, because the phone draws no frame of the page while the start screen is visible.
 */
const openingPicture = document.querySelector<HTMLImageElement>('.opening-friends')!
const hideStartScreen = () => void plugins.SplashScreen.hide()
if (openingPicture.complete) hideStartScreen()
else openingPicture.onload = openingPicture.onerror = hideStartScreen

/** Storage key and version of the accepted privacy prompt. After a change of the version, users are asked again. */
const PROMPT = { key: 'privacy_prompt', version: '1' }

/** Shows the privacy prompt and resolves when the user accepts it. If they refuse, the app quits. */
const askForPrivacyConsent = () =>
  new Promise<void>((resolve) => {
    const quitApp = () => plugins.App.exitApp()
    const backKey = plugins.App.addListener('backButton', quitApp)
    function saveConsentAndClosePrompt() {
      storage.trySet(PROMPT.key, PROMPT.version)
      backKey.remove()
      prompt.unmount()
      resolve()
    }
    const prompt = createApp(PrivacyPrompt, { onLeave: quitApp, onAgree: saveConsentAndClosePrompt })
    prompt.mount('#app')
  })
if (isAndroid && storage.get(PROMPT.key) !== PROMPT.version) await askForPrivacyConsent()

const { forwardPhoneEventsToApp, onLinkOpened } = await import('./shell/native/connect')
await forwardPhoneEventsToApp()
await import('./main.ts')
const { openLinkInRunningApp } = await import('./services/outside-links')
onLinkOpened(openLinkInRunningApp)
