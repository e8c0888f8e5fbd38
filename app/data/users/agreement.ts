import { AGREEMENT, CONSENT_PATHS } from '../../services/endpoints/users'
import { fillPath } from '../../services/fill-path'
import { hasSucceeded } from '../../services/reply'
import { request } from '../../services/request'
import { getSessionNumber } from '../../services/session'
import { log } from '../../shell/log'
import { storage } from '../../shell/storage'
import { systemInfo } from '../../shell/system'
import type { LoginData } from './user'

export type AgreementType = 'privacy_agreement' | 'user_agreement' | 'register_agreement'

/** The page that shows the latest agreement of a type. */
export const agreementPage = (type: AgreementType): string =>
  fillPath('/pagesB/user/user-agreement/user-agreement', { type })

export interface AgreementRecord {
  id: number
  type: AgreementType
  title: string
  /** HTML, which may have been escaped: `htmlOf`. */
  content: string
  version: string
  status: number
  effectiveAt: number
  updateTime: number
}

/** Answers false when the user has not yet consented to the newest version. */
export const checkAgreement = (type: AgreementType) => request<boolean>({ url: CONSENT_PATHS.CHECK, data: { type } })

/** Null when there is none of that type. The privacy agreement can be read before the first sign-in. */
export const latestAgreement = (type: string) =>
  request<AgreementRecord | null>({
    url: AGREEMENT.LATEST,
    data: { type },
    skipAuth: type === 'privacy_agreement',
  })

/** The ampersand comes last, so that what was escaped twice is read once. */
const ESCAPED: [RegExp, string][] = [
  [/&lt;/g, '<'],
  [/&gt;/g, '>'],
  [/&quot;/g, '"'],
  [/&#39;/g, "'"],
  [/&amp;/g, '&'],
]

/** The text of an agreement as HTML from outside; `RichText` draws it. */
export const htmlOf = ({ content }: Pick<AgreementRecord, 'content'>): string =>
  ESCAPED.reduce((text, [escaped, sign]) => text.replace(escaped, sign), content || '').trim()

const DEVICE_TYPES: Record<string, string> = { harmonyos: '鸿蒙', android: '安卓', ios: 'iOS' }

/** What a consent says of the phone that it was given on. */
export function getDeviceType(): string {
  const { osName, platform } = systemInfo()
  return DEVICE_TYPES[osName === 'harmonyos' ? osName : platform] ?? (platform || 'unknown')
}

/** Records the user's consent to one version; false when it was not recorded. Never rejects. */
export async function submitAgreementConsent(agreementId: number): Promise<boolean> {
  try {
    const url = fillPath(CONSENT_PATHS.GIVE, { agreementId, deviceType: getDeviceType() })
    return hasSucceeded(await request({ url, method: 'POST' }))
  } catch (error) {
    log('warn', 'data/agreement', '记录协议同意失败:', error)
    return false
  }
}

/** Consents to the newest version of both agreements; true when both consents were recorded. Never rejects. */
export async function consentToLatestAgreements(): Promise<boolean> {
  try {
    const recorded: boolean[] = []
    for (const type of ['user_agreement', 'privacy_agreement'] as const) {
      const reply = await latestAgreement(type)
      recorded.push(hasSucceeded(reply) && !!reply.data && (await submitAgreementConsent(reply.data.id)))
    }
    return recorded.every(Boolean)
  } catch (error) {
    log('warn', 'data/agreement', '获取最新协议失败:', error)
    return false
  }
}

/** Who has agreed by signing in, until the backend knows. */
const CONSENT_DUE = 'consent_due'
interface DueConsent {
  userId: LoginData['userId']
  at: number
}
/** ms after which there may be a newer version, which the user has not seen. */
const A_DAY = 86_400_000
let isBeingRecorded = false

function isConsentDue(): boolean {
  const due = storage.get<DueConsent>(CONSENT_DUE)
  return !!due && due.userId === storage.get('user_id') && Date.now() - due.at < A_DAY
}

/** To be told before the session begins: whoever hears of that would ask the user again. */
export const agreeBySigningIn = (userId: LoginData['userId']): void =>
  void storage.trySet(CONSENT_DUE, { userId, at: Date.now() } satisfies DueConsent)

/**
 * Has the backend record the consent from the sign-in, and once more when that got lost. True until it is recorded:
 * nobody need wait for it, and there is nothing to ask the user.
 */
export function recordSignInConsent(): boolean {
  if (!isConsentDue()) return false
  if (!isBeingRecorded) {
    isBeingRecorded = true
    const session = getSessionNumber()
    void consentToLatestAgreements().then((isRecorded) => {
      isBeingRecorded = false
      if (isRecorded && session === getSessionNumber()) storage.remove(CONSENT_DUE)
    })
  }
  return true
}
