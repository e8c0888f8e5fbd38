import { isAndroid } from './native/capacitor'
import type { SimulatedPhone } from './simulated-phone'

type PhoneState = Omit<SimulatedPhone, 'sendPushMessage' | 'hideApp' | 'showApp' | 'getShareCard'>

/**
 * Settings of `simulatedPhone` for the packaged app, where nothing is simulated. `native/connect.ts` updates them with
 * data of the real phone. WeChat, payments, push messages and setting up new devices are off, because they have no
 * service yet.
 */
export const preset: PhoneState = {
  platform: isAndroid ? 'android' : 'ios',
  statusBar: 0,
  // On iPhones the app measures the keyboard itself, as in any browser.
  keyboard: isAndroid ? 0 : null,
  // The phone itself asks the user for permissions when they are needed.
  permissions: { album: true, camera: true, microphone: true, bluetooth: true, location: true, notifications: true },
  network: null,
  picks: null,
  savesFiles: null,
  provisioning: null,
  wechat: { installed: false, code: null, error: 'fail client not installed' },
  sentCards: [],
  pays: false,
  pushClientId: null,
  launchOptions: null,
  // On Android, the user has agreed before the app starts (`main.native.ts`). iPhones have no such prompt.
  privacyAgreed: isAndroid ? true : null,
}
