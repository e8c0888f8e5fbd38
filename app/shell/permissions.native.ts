import { reactive } from 'vue'
import { onAppShow } from './app-life'
import { plugins, type Grant } from './native/capacitor'
import type * as Browser from './permissions.ts'

export type { Authorization, AuthorizationSettings } from './permissions.ts'
export { getAndroidSdkLevel } from './permissions.ts'

const permissions = reactive<{ camera: Grant; photos: Grant }>({ camera: 'prompt', photos: 'prompt' })

const refreshPermissions = async () => void Object.assign(permissions, await plugins.Camera.checkPermissions())
void refreshPermissions()
// The user may have changed permissions in the phone's settings.
onAppShow(() => void refreshPermissions())

const AUTHORIZATIONS: Record<Grant, Browser.Authorization> = {
  granted: 'authorized',
  limited: 'authorized',
  denied: 'denied',
  prompt: 'not determined',
  'prompt-with-rationale': 'not determined',
}

/**
 * Returns only the permissions for the album and the camera. The packaged app does not use Bluetooth, location and
 * notifications yet.
 */
export const getAuthorizationSettings: typeof Browser.getAuthorizationSettings = () => ({
  albumAuthorized: AUTHORIZATIONS[permissions.photos],
  cameraAuthorized: AUTHORIZATIONS[permissions.camera],
})

export const checkAndroidPermission: typeof Browser.checkAndroidPermission = (name) =>
  /READ_MEDIA_IMAGES|WRITE_EXTERNAL_STORAGE/.test(name) ? permissions.photos === 'granted' : undefined

/** Opens the settings for this app. Resolves when the user returns to the app. */
export const openAppSettings: typeof Browser.openAppSettings = async () => {
  const isBack = new Promise<void>((resolve) => {
    const removeListener = onAppShow(() => {
      removeListener()
      resolve()
    })
  })
  await plugins.NativeSettings.open({ optionAndroid: 'application_details', optionIOS: 'app' })
  await isBack
  await refreshPermissions()
  return true
}
