import { reactive } from 'vue'
import { onAppShow } from './app-life'
import { plugins, type Grant } from './native/capacitor'
import type * as Browser from './permissions.ts'

export type { Authorization, AuthorizationSettings } from './permissions.ts'
export { androidSdkLevel } from './permissions.ts'

const granted = reactive<{ camera: Grant; photos: Grant }>({ camera: 'prompt', photos: 'prompt' })

const refresh = async () => void Object.assign(granted, await plugins.Camera.checkPermissions())
void refresh()
// The user may have come back from the phone's settings.
onAppShow(() => void refresh())

const WORDS: Record<Grant, Browser.Authorization> = {
  granted: 'authorized',
  limited: 'authorized',
  denied: 'denied',
  prompt: 'not determined',
  'prompt-with-rationale': 'not determined',
}

/** Nothing in a package uses Bluetooth, the place or messages yet: what is not there is unknown. */
export const authorizationSettings: typeof Browser.authorizationSettings = () => ({
  albumAuthorized: WORDS[granted.photos],
  cameraAuthorized: WORDS[granted.camera],
})

export const checkAndroidPermission: typeof Browser.checkAndroidPermission = (name) =>
  /READ_MEDIA_IMAGES|WRITE_EXTERNAL_STORAGE/.test(name) ? granted.photos === 'granted' : undefined

/** Answers when the user is back. */
export const openAppSettings: typeof Browser.openAppSettings = async () => {
  const isBack = new Promise<void>((resolve) => {
    const stop = onAppShow(() => {
      stop()
      resolve()
    })
  })
  await plugins.NativeSettings.open({ optionAndroid: 'application_details', optionIOS: 'app' })
  await isBack
  await refresh()
  return true
}
