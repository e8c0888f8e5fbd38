/**
 * The start in a package for phones; in a browser `main.ts` is the start. On Android the phone's privacy prompt comes
 * first: until the user has agreed, nothing of the app is loaded and none of the phone's parts is asked for anything.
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
 * The phone's own start screen stands until the page can show the same picture. Nothing of the page is drawn before it
 * goes: whoever waited for a frame would wait for ever.
 */
const friends = document.querySelector<HTMLImageElement>('.opening-friends')!
const uncover = () => void plugins.SplashScreen.hide()
if (friends.complete) uncover()
else friends.onload = friends.onerror = uncover

/** A new version of the texts asks anew. */
const PROMPT = { key: 'privacy_prompt', version: '1' }

/** Settles once the user has agreed. */
const askForPrivacy = () =>
  new Promise<void>((agreed) => {
    const leave = () => plugins.App.exitApp()
    const backKey = plugins.App.addListener('backButton', leave)
    const prompt = createApp(PrivacyPrompt, {
      onLeave: leave,
      onAgree() {
        storage.trySet(PROMPT.key, PROMPT.version)
        backKey.remove()
        prompt.unmount()
        agreed()
      },
    })
    prompt.mount('#app')
  })
if (isAndroid && storage.get(PROMPT.key) !== PROMPT.version) await askForPrivacy()

const { connectPhone, followLinks } = await import('./shell/native/connect')
await connectPhone()
await import('./main.ts')
const { openLinkInRunningApp: openLinkInUse } = await import('./services/outside-links')
followLinks(openLinkInUse)
