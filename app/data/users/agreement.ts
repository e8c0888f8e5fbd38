import { AGREEMENT, CONSENT_PATHS } from '../../services/endpoints/users'
import { fillPath } from '../../services/fill-path'
import { hasSucceeded } from '../../services/reply'
import { request } from '../../services/request'
import { getCurrentSessionId } from '../../services/session'
import { log } from '../../shell/log'
import { storage } from '../../shell/storage'
import { systemInfo } from '../../shell/system'
import type { LoginData } from './user'

export type AgreementType = 'privacy_agreement' | 'user_agreement' | 'register_agreement'

/** Returns the path of the page that shows the latest agreement of a type. */
export const buildAgreementPath = (type: AgreementType): string =>
  fillPath('/pagesB/user/user-agreement/user-agreement', { type })

export interface AgreementRecord {
  id: number
  type: AgreementType
  title: string
  /** The text as HTML, which may be escaped. Read it with `getAgreementHtml`. */
  content: string
  version: string
  status: number
  effectiveAt: number
  updateTime: number
}

/** Requests whether the user has consented to the newest version of an agreement. */
export const getConsentStatus = (type: AgreementType) => request<boolean>({ url: CONSENT_PATHS.CHECK, data: { type } })

/**
 * Requests the newest agreement of a type. The reply contains null if there is none. The privacy agreement can also be
 * requested before the first sign-in.
 */
export const getLatestAgreement = (type: string) =>
  request<AgreementRecord | null>({
    url: AGREEMENT.LATEST,
    data: { type },
    skipAuth: type === 'privacy_agreement',
  })

/**
 * Escaped characters in agreements. The ampersand is replaced last, so that a text that was escaped twice is unescaped
 * only once.
 */
const ESCAPED: [RegExp, string][] = [
  [/&lt;/g, '<'],
  [/&gt;/g, '>'],
  [/&quot;/g, '"'],
  [/&#39;/g, "'"],
  [/&amp;/g, '&'],
]

/** Returns the text of an agreement as HTML. Only show it with `RichText`, which removes unsafe parts. */
export const getAgreementHtml = ({ content }: Pick<AgreementRecord, 'content'>): string =>
  ESCAPED.reduce((text, [escaped, character]) => text.replace(escaped, character), content || '').trim()

const DEVICE_TYPES: Record<string, string> = { harmonyos: '鸿蒙', android: '安卓', ios: 'iOS' }

/** Returns the type of the phone. The backend stores it together with the user's consent. */
export function getDeviceType(): string {
  const { osName, platform } = systemInfo()
  return DEVICE_TYPES[osName === 'harmonyos' ? osName : platform] ?? (platform || 'unknown')
}

/**
 * Sends the user's consent to one version of an agreement. Returns false if the backend did not store it. Never
 * rejects.
 */
export async function submitAgreementConsent(agreementId: number): Promise<boolean> {
  try {
    const url = fillPath(CONSENT_PATHS.GIVE, { agreementId, deviceType: getDeviceType() })
    return hasSucceeded(await request({ url, method: 'POST' }))
  } catch (error) {
    log('warn', 'data/agreement', '记录协议同意失败:', error)
    return false
  }
}

/**
 * Sends the user's consent to the newest versions of both agreements. Returns true if the backend has stored both.
 * Never rejects.
 */
export async function consentToLatestAgreements(): Promise<boolean> {
  try {
    const results: boolean[] = []
    for (const type of ['user_agreement', 'privacy_agreement'] as const) {
      const reply = await getLatestAgreement(type)
      results.push(hasSucceeded(reply) && !!reply.data && (await submitAgreementConsent(reply.data.id)))
    }
    return results.every(Boolean)
  } catch (error) {
    log('warn', 'data/agreement', '获取最新协议失败:', error)
    return false
  }
}

/**
 * Storage key for a consent that the user has given by signing in. It is removed when the backend has stored the
 * consent.
 */
const PENDING_CONSENT = 'consent_due'
interface PendingConsent {
  userId: LoginData['userId']
  at: number
}
/**
 * Milliseconds after which a stored consent is no longer sent, because there may be newer agreements that the user has
 * not seen.
 */
const MAX_CONSENT_AGE = 86_400_000
let isSubmitting = false

function isConsentPending(): boolean {
  const consent = storage.get<PendingConsent>(PENDING_CONSENT)
  return !!consent && consent.userId === storage.get('user_id') && Date.now() - consent.at < MAX_CONSENT_AGE
}

/**
 * Stores on the phone that the user has consented by signing in. Call this before the session begins. Otherwise the app
 * would ask for the consent again as soon as the session begins.
 */
export const saveSignInConsent = (userId: LoginData['userId']): void =>
  void storage.trySet(PENDING_CONSENT, { userId, at: Date.now() } satisfies PendingConsent)

/**
 * Sends the consent that the user has given by signing in, if the backend has not stored it yet. Returns true if there
 * was such a consent, so that the app doesn't ask the user for it again. If the request fails, the next call sends the
 * consent again.
 */
export function sendConsentIfPending(): boolean {
  if (!isConsentPending()) return false
  if (!isSubmitting) void sendPendingConsent()
  return true
}

async function sendPendingConsent(): Promise<void> {
  isSubmitting = true
  const session = getCurrentSessionId()
  const isStored = await consentToLatestAgreements()
  isSubmitting = false
  if (isStored && session === getCurrentSessionId()) storage.remove(PENDING_CONSENT)
}
