import { reactive } from 'vue'
import { preset } from './phone-preset'

export type Platform = 'android' | 'ios' | 'harmonyos'
export type NetworkType = 'wifi' | '5g' | '4g' | '3g' | '2g' | 'unknown' | 'none'
export type Permission = 'album' | 'camera' | 'microphone' | 'bluetooth' | 'location' | 'notifications'

/**
 * A message in a WeChat chat. It opens a page of a mini program, or a web page if the recipient has no mini programs.
 */
export interface WechatCard {
  title: string
  picture: string
  miniProgramId: string
  path: string
  webUrl: string
}

/** A link to a page of the app, for the share menu of the phone. */
export interface ShareCard {
  title: string
  /** Path of the page, with its query. */
  path: string
}

export interface PushMessage {
  type: 'receive' | 'click'
  data: { payload?: unknown }
}

/**
 * Simulates the parts of a phone that browsers don't have. Tests and developers can change its behaviour in
 * `window.simulatedPhone`, also before the app's script runs.
 */
export interface SimulatedPhone {
  platform: Platform
  /** Height of the status bar in px. With 0 it is measured. */
  statusBar: number
  /** Height in px of the part of the page that the on-screen keyboard covers. With null it is measured. */
  keyboard: number | null
  /** Permissions that the user has given to the app. */
  permissions: Record<Permission, boolean>
  /** Type of the network, or null for the browser's real network. */
  network: NetworkType | null
  /** Files that the user chooses for pictures and videos. With null the browser asks the real user. */
  picks: File[] | 'cancel' | null
  /** Whether files can be saved. With null that depends on the browser. */
  savesFiles: boolean | null
  /**
   * State of the phone when it connects new devices to a Wi-Fi network, or null if it cannot do that. `failure` is the
   * error to simulate, or "" for none. It can have these values:
   *
   * - the name of an error event of the plugin, such as "onWiFiScanFailed"
   * - "silence:onWiFiScanFailed": the plugin sends no event when it should report the result of this step. This also
   *   works with the names of other steps, and with "silence:connection"
   * - "permissionRequestFailed", "permissionsDenied", "bluetoothRequestFailed", "bluetoothRefused", "scanFailed",
   *   "unknownAddress", "connectionFailed" or "connectionLost"
   */
  provisioning: { bluetooth: boolean; locationService: boolean; failure: string } | null
  /**
   * `code` is the sign-in code from WeChat. With null, each phone has its own. If `error` is set, all requests to
   * WeChat fail.
   */
  wechat: { installed: boolean; code: string | null; error: string }
  /** Cards that the user has sent to WeChat chats. */
  sentCards: WechatCard[]
  /** Whether payments succeed. With null, nine out of ten do. */
  pays: boolean | null
  /** Id of this phone for push messages, or null if it has no push service. */
  pushClientId: string | null
  /** Data of the notification that the user has tapped to start the app, or null. */
  launchOptions: unknown
  /** Whether the user has agreed to the phone's own privacy prompt, or null if the phone has none. */
  privacyAgreed: boolean | null
  /** Simulates a push message. */
  sendPushMessage(message: PushMessage): void
  /** Puts the app into the background. */
  hideApp(): void
  /** Returns the app to the foreground. */
  showApp(): void
  /** Returns what the phone's share menu would send for the visible page. Most pages have nothing to send. */
  getShareCard(): ShareCard | undefined
}

declare global {
  interface Window {
    simulatedPhone?: Partial<SimulatedPhone>
  }
}

type Signal = 'push' | 'hide' | 'show' | 'shareCard'
const signalHandlers = new Map<Signal, (message?: PushMessage) => unknown>()

/** Sets the function that runs when `simulatedPhone` gets a signal, such as a call of `simulatedPhone.hideApp()`. */
export function setSignalHandler(signal: Signal, handler: (message?: PushMessage) => unknown): void {
  signalHandlers.set(signal, handler)
}

function guessPlatform(): Platform {
  return /iPhone|iPad|Macintosh/.test(navigator.userAgent) ? 'ios' : 'android'
}

export const simulatedPhone: SimulatedPhone = reactive({
  platform: guessPlatform(),
  statusBar: 0,
  keyboard: null,
  network: null,
  picks: null,
  savesFiles: null,
  sentCards: [],
  pays: null,
  pushClientId: 'simulated-phone',
  launchOptions: null,
  privacyAgreed: null,
  ...preset,
  permissions: {
    album: true,
    camera: true,
    microphone: true,
    bluetooth: true,
    location: true,
    notifications: true,
    ...preset.permissions,
  },
  wechat: { installed: true, code: null, error: '', ...preset.wechat },
  provisioning:
    preset.provisioning === null
      ? null
      : { bluetooth: true, locationService: true, failure: '', ...preset.provisioning },
  sendPushMessage: (message: PushMessage) => signalHandlers.get('push')?.(message),
  hideApp: () => signalHandlers.get('hide')?.(),
  showApp: () => signalHandlers.get('show')?.(),
  getShareCard: () => signalHandlers.get('shareCard')?.() as ShareCard | undefined,
})

window.simulatedPhone = simulatedPhone
