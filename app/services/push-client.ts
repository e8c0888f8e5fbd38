import { log } from '../shell/log'
import { pushService, type PushMessage } from '../shell/push'
import { storage } from '../shell/storage'
import { privacyPrompt, systemInfo } from '../shell/system'
import { PUSH_PATHS } from './endpoints/users'
import { savePendingLink, openLinkInRunningApp, popPendingLinkIfAppIsReady } from './outside-links'
import type { ApiResponse } from './reply'
import { request } from './request'
import { getAccessToken, onSessionBegin } from './session'

const CLIENT_ID = 'UNI_PUSH_CLIENT_ID'
const REGISTERED = 'UNI_PUSH_CLIENT_ID_REGISTER'
const BOUND = 'UNI_PUSH_CLIENT_ID_BOUND'

const getStoredClientId = () => storage.get<string>(CLIENT_ID) ?? ''
/** The last push id, also in memory, because the stored one is removed whenever a session ends. */
let lastClientId = ''

/** Whether the user has accepted the privacy policy, on the splash page or in the phone's own dialog. */
export function hasPrivacyConsent(): boolean {
  const isConsentStored = (storageKey: string) =>
    [true, 1, '1', 'true', 'yes'].includes(storage.get(storageKey) as string)
  if (isConsentStored('splash_privacy_consent_v1') || isConsentStored('user_privacy_consented')) return true
  return ['android', 'ios'].includes(systemInfo().osName) && privacyPrompt.isPrivacyPolicyAccepted()
}

/** Returns the data about this phone that the push endpoints require. All values must be strings. */
export function collectDeviceInfo(): Record<string, string> {
  const info = systemInfo()
  return {
    deviceId: info.deviceId,
    vendor: info.brand,
    oaid: '',
    idfa: '',
    imei: '',
    model: info.model,
    platform: info.platform,
    uniPlatform: '',
    osName: info.osName,
    osVersion: info.osVersion,
    osLanguage: info.language,
    screenWidth: String(info.screenWidth),
    screenHeight: String(info.screenHeight),
  }
}

/** Whether a push endpoint accepted the request. An empty reply is an error that was already shown to the user. */
function isPushRequestAccepted(reply: ApiResponse): boolean {
  const { code } = Object(reply.data ?? reply) as ApiResponse
  return Object.keys(reply).length > 0 && (code === undefined || code === 0 || code === 200)
}

async function postToBackend(url: string, data: object): Promise<boolean> {
  try {
    const done = isPushRequestAccepted(await request({ url, method: 'POST', data }))
    if (!done) log('warn', 'services/push-client', url, '未被接受')
    return done
  } catch (error) {
    log('warn', 'services/push-client', url, error)
    return false
  }
}

/** Requests the push id of this installation, and stores it. Rejects if the phone has no push service. */
export async function fetchPushClientId(): Promise<string> {
  const { cid } = await pushService.getClientId()
  if (cid) storage.trySet(CLIENT_ID, cid)
  return (lastClientId = cid || '')
}

/** Registers this installation at the backend, once for each push id. */
export async function registerPushClient(cid = getStoredClientId()): Promise<boolean> {
  if (!cid || cid === storage.get(REGISTERED)) return false
  const done = await postToBackend(PUSH_PATHS.REGISTER, { pushClientid: cid, ...collectDeviceInfo() })
  if (done) storage.trySet(REGISTERED, cid)
  return done
}

/** Makes this phone receive the push messages of the signed-in user. */
export async function bindPushClient(cid = getStoredClientId()): Promise<boolean> {
  if (!cid || cid === storage.get(BOUND) || !getAccessToken()) return false
  const done = await postToBackend(PUSH_PATHS.BIND, { pushClientid: cid, ...collectDeviceInfo() })
  if (done) storage.trySet(BOUND, cid)
  return done
}

/** Stops push messages for the user on this phone. */
export async function unbindPushClient(cid = getStoredClientId() || lastClientId): Promise<boolean> {
  return !!cid && postToBackend(`${PUSH_PATHS.UNBIND}?pushClientid=${cid}`, {})
}

/** Binds this phone to the user who has just signed in. Never rejects. */
export async function bindPushClientAfterLogin(): Promise<void> {
  if (!hasPrivacyConsent()) return
  try {
    await bindPushClient(getStoredClientId() || (await fetchPushClientId()))
  } catch (error) {
    log('warn', 'services/push-client', error)
  }
}

onSessionBegin(() => void bindPushClientAfterLogin())

/** Reads the page to open from the payload of a push message, which is an object or its JSON text. */
function readPagePath(payload: unknown): string {
  try {
    const { page } = Object(typeof payload === 'string' ? JSON.parse(payload) : payload) as { page?: unknown }
    return typeof page === 'string' ? page : ''
  } catch {
    return ''
  }
}

function openPendingLinkIfAppIsReady(): void {
  const path = popPendingLinkIfAppIsReady()
  if (path) openLinkInRunningApp(path)
}

function openTappedMessage({ type, data }: PushMessage): void {
  const page = type === 'click' && readPagePath(data?.payload)
  if (!page) return
  savePendingLink(page)
  setTimeout(openPendingLinkIfAppIsReady, 300)
}

/** If a push message started the app, stores its page. The splash page opens it later. */
export function saveLaunchLink(): void {
  const options = pushService.getLaunchOptions()
  const page = readPagePath((Object(options) as { payload?: unknown }).payload ?? options)
  if (page) savePendingLink(page)
}

let isListening = false

/** Starts to open pages when the user taps a push message. This needs no privacy consent. */
export function listenPushMessages(): void {
  if (isListening) return
  isListening = true
  pushService.onMessage(openTappedMessage)
}

async function startPushClient(): Promise<string> {
  listenPushMessages()
  try {
    const cid = await fetchPushClientId()
    await registerPushClient(cid)
    await bindPushClient(cid)
    return cid
  } catch (error) {
    log('warn', 'services/push-client', error)
    return ''
  }
}

let runningStart: Promise<string> | null = null

/**
 * Registers this phone for push messages and binds it to the user, unless that was done before. Resolves to the push
 * id, or to "" without privacy consent.
 */
export function initPushClient(): Promise<string> {
  if (!hasPrivacyConsent()) return Promise.resolve('')
  runningStart ??= startPushClient().finally(() => (runningStart = null))
  return runningStart
}
