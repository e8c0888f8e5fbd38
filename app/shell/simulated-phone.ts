import { reactive } from 'vue'
import { preset } from './phone-preset'

export type Platform = 'android' | 'ios' | 'harmonyos'
export type NetworkType = 'wifi' | '5g' | '4g' | '3g' | '2g' | 'unknown' | 'none'
export type Permission = 'album' | 'camera' | 'microphone' | 'bluetooth' | 'location' | 'notifications'

/** Opens a page of the mini program, or a web page for those who have no mini programs. */
export interface WechatCard {
  title: string
  picture: string
  miniProgramId: string
  path: string
  webUrl: string
}

/** What is sent to somebody who is to see a page of the app. */
export interface ShareCard {
  title: string
  /** The page, with its query. */
  path: string
}

export interface PushMessage {
  type: 'receive' | 'click'
  data: { payload?: unknown }
}

/**
 * What a browser lacks, played by a phone that can be told how to behave: `window.simulatedPhone`.
 * Values set on that object before the app's script runs are taken over.
 */
export interface SimulatedPhone {
  platform: Platform
  /** px that the status bar covers at the top; 0 asks the real phone. */
  statusBar: number
  /** px at the bottom that the on-screen keyboard lies over; null measures it. */
  keyboard: number | null
  /** Where a permission is false, the phone refuses as if the user had. */
  permissions: Record<Permission, boolean>
  /** Null follows the browser. */
  network: NetworkType | null
  /** What the user picks when asked for pictures or a video; null opens the browser's own chooser. */
  picks: File[] | 'cancel' | null
  /** Whether files can be saved for good; null asks the browser. */
  savesFiles: boolean | null
  /**
   * How new devices get into the Wi-Fi; null for a phone that cannot do it. `failure` is what goes wrong: a failing
   * event of the plugin such as "onWiFiScanFailed", the same after "silence:" for no answer at all, or one of
   * "permissionRequestFailed", "permissionsDenied", "bluetoothRequestFailed", "bluetoothRefused", "scanFailed",
   * "unknownAddress", "connectionFailed", "connectionLost" and "silence:connection".
   */
  provisioning: { bluetooth: boolean; locationService: boolean; failure: string } | null
  /** WeChat's answer to a request for a sign-in code: null is this phone's own; `error` refuses whatever is asked. */
  wechat: { installed: boolean; code: string | null; error: string }
  /** Cards that were sent to a chat in WeChat. */
  sentCards: WechatCard[]
  /** Whether payments work; null: nine in ten. */
  pays: boolean | null
  /** Null: this phone has no push service. */
  pushClientId: string | null
  /** What started the app, when that was a tapped notification. */
  launchOptions: unknown
  /** The answer to the phone's own privacy prompt; null where it has none. */
  privacyAgreed: boolean | null
  /** A message from the push service. */
  push(message: PushMessage): void
  /** The app goes to the background. */
  hide(): void
  /** The app returns to the foreground. */
  show(): void
  /** The phone's own share menu asks the page in front for its card; most pages have none. */
  shareCard(): ShareCard | undefined
}

declare global {
  interface Window {
    simulatedPhone?: Partial<SimulatedPhone>
  }
}

type Signal = 'push' | 'hide' | 'show' | 'shareCard'
const receivers = new Map<Signal, (message?: PushMessage) => unknown>()

/** The part of the shell that owns a signal takes it here. */
export function receiveSignal(signal: Signal, receiver: (message?: PushMessage) => unknown): void {
  receivers.set(signal, receiver)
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
  push: (message: PushMessage) => receivers.get('push')?.(message),
  hide: () => receivers.get('hide')?.(),
  show: () => receivers.get('show')?.(),
  shareCard: () => receivers.get('shareCard')?.() as ShareCard | undefined,
})

window.simulatedPhone = simulatedPhone
