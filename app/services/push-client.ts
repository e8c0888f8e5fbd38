import { log } from '../shell/log'
import { pushService, type PushMessage } from '../shell/push'
import { storage } from '../shell/storage'
import { privacyPrompt, systemInfo } from '../shell/system'
import { PUSH_PATHS } from './endpoints/users'
import { keepLink, openLinkInUse, takeLinkInUse } from './outside-links'
import type { ApiResponse } from './reply'
import { request } from './request'
import { getAccessToken, onSessionBegin } from './session'

const CLIENT_ID = 'UNI_PUSH_CLIENT_ID'
const REGISTERED = 'UNI_PUSH_CLIENT_ID_REGISTER'
const BOUND = 'UNI_PUSH_CLIENT_ID_BOUND'

const storedClientId = () => storage.get<string>(CLIENT_ID) ?? ''
/** The stored one may have been cleared since. */
let lastClientId = ''

/** The user has agreed, on the splash page or in the phone's own prompt. */
export function hasPrivacyConsent(): boolean {
  const isYes = (key: string) => [true, 1, '1', 'true', 'yes'].includes(storage.get(key) as string)
  if (isYes('splash_privacy_consent_v1') || isYes('user_privacy_consented')) return true
  return ['android', 'ios'].includes(systemInfo().osName) && privacyPrompt.agreed()
}

/** What the push service's backend wants to know of this phone; every value a text. */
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

/** An empty record is a refusal that the request client has already told the user. */
function accepted(reply: ApiResponse): boolean {
  const { code } = Object(reply.data ?? reply) as ApiResponse
  return Object.keys(reply).length > 0 && (code === undefined || code === 0 || code === 200)
}

async function tell(url: string, data: object): Promise<boolean> {
  try {
    const done = accepted(await request({ url, method: 'POST', data }))
    if (!done) log('warn', 'services/push-client', url, '未被接受')
    return done
  } catch (error) {
    log('warn', 'services/push-client', url, error)
    return false
  }
}

/** Asks the push service for this installation's id. Fails where there is no service. */
export async function fetchPushClientId(): Promise<string> {
  const { cid } = await pushService.clientId()
  if (cid) storage.trySet(CLIENT_ID, cid)
  return (lastClientId = cid || '')
}

/** Makes this installation known to the backend, once for each id. */
export async function registerPushClient(cid = storedClientId()): Promise<boolean> {
  if (!cid || cid === storage.get(REGISTERED)) return false
  const done = await tell(PUSH_PATHS.REGISTER, { pushClientid: cid, ...collectDeviceInfo() })
  if (done) storage.trySet(REGISTERED, cid)
  return done
}

/** From here on the signed-in user's messages come to this phone. */
export async function bindPushClient(cid = storedClientId()): Promise<boolean> {
  if (!cid || cid === storage.get(BOUND) || !getAccessToken()) return false
  const done = await tell(PUSH_PATHS.BIND, { pushClientid: cid, ...collectDeviceInfo() })
  if (done) storage.trySet(BOUND, cid)
  return done
}

/** The user's messages no longer come to this phone. */
export async function unbindPushClient(cid = storedClientId() || lastClientId): Promise<boolean> {
  return !!cid && tell(`${PUSH_PATHS.UNBIND}?pushClientid=${cid}`, {})
}

/** Binds this phone to the user who has just signed in. Never rejects. */
export async function bindPushClientAfterLogin(): Promise<void> {
  if (!hasPrivacyConsent()) return
  try {
    await bindPushClient(storedClientId() || (await fetchPushClientId()))
  } catch (error) {
    log('warn', 'services/push-client', error)
  }
}

onSessionBegin(() => void bindPushClientAfterLogin())

/** The page that a message leads to; its payload is a record or the JSON text of one. */
function pageOf(payload: unknown): string {
  try {
    const { page } = Object(typeof payload === 'string' ? JSON.parse(payload) : payload) as { page?: unknown }
    return typeof page === 'string' ? page : ''
  } catch {
    return ''
  }
}

function openTapped({ type, data }: PushMessage): void {
  const page = type === 'click' && pageOf(data?.payload)
  if (!page) return
  keepLink(page)
  setTimeout(() => {
    const path = takeLinkInUse()
    if (path) openLinkInUse(path)
  }, 300)
}

/** When a tapped message started the app, its page waits for the splash page. */
export function keepLaunchLink(): void {
  const options = pushService.launchOptions()
  const page = pageOf((Object(options) as { payload?: unknown }).payload ?? options)
  if (page) keepLink(page)
}

let listening = false

/** Taps on messages are followed with or without the user's consent. */
export function listenPushMessages(): void {
  if (listening) return
  listening = true
  pushService.onMessage(openTapped)
}

async function start(): Promise<string> {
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

let starting: Promise<string> | null = null

/** Registers this phone and binds it to the user; what is done already is not sent again. "" without consent. */
export function initPushClient(): Promise<string> {
  if (!hasPrivacyConsent()) return Promise.resolve('')
  starting ??= start().finally(() => (starting = null))
  return starting
}
