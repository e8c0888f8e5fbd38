import { isAndroid } from './native/capacitor'
import type { SimulatedPhone } from './simulated-phone'

type State = Omit<SimulatedPhone, 'push' | 'hide' | 'show' | 'shareCard'>

/**
 * In a package nothing is played. What the phone can do is told by `native/connect.ts`; what no service stands behind
 * yet (WeChat, payments, push messages, devices that look for a Wi-Fi) it has not.
 */
export const preset: State = {
  platform: isAndroid ? 'android' : 'ios',
  statusBar: 0,
  // An iPhone's browser tells it as any other.
  keyboard: isAndroid ? 0 : null,
  // The phone itself asks the user when it comes to that.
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
  // Android's own prompt comes before the app (`main.native.ts`); iPhones have none.
  privacyAgreed: isAndroid ? true : null,
}
