import { SHARE_STATUS } from '../../data/general/codes'
import {
  PERMANENT_DAYS,
  SHARE_DURATIONS,
  type ReceivedShare,
  type ShareRecipient,
  type ShareRecord,
} from '../../data/spaces/share'
import type { SpaceKind } from '../../data/spaces/space'
import { formatExpiryText, type ExpiryLabel } from '../../data/general/time-labels'
import type { SharedDevice } from './shared-devices'

/** A share that the user has made, with what is known of its space. */
export interface OwnShare extends ShareRecord {
  spaceName: string
  spaceType: SpaceKind
  /** Those that the share lets others use. */
  devices: SharedDevice[]
  recipients: (ShareRecipient & { recipientUserName: string })[]
}

const isOwn = (share: OwnShare | ReceivedShare): share is OwnShare => 'petSpaceId' in share

const { REVOKED, ACCEPTED, REJECTED, PENDING } = SHARE_STATUS

type Test = (status: number, isExpired: boolean, isOwn: boolean) => boolean
const tests = {
  all: () => true,
  // Its owner still wants to know who had accepted it.
  accepted: (status, isExpired, isOwn) => status === ACCEPTED && (isOwn || !isExpired),
  pending: (status, isExpired) => status === PENDING && !isExpired,
  rejected: (status) => status === REJECTED,
  revoked: (status, isExpired) => status === REVOKED || isExpired,
} satisfies Record<string, Test>
export type ShareFilter = keyof typeof tests

export const shareFilters: { key: ShareFilter; label: string }[] = [
  { key: 'all', label: '全部' },
  { key: 'accepted', label: '已接受' },
  { key: 'pending', label: '待接受' },
  { key: 'rejected', label: '已拒绝' },
  { key: 'revoked', label: '已失效' },
]

export const passes = (filter: ShareFilter, share: OwnShare | ReceivedShare): boolean =>
  (tests[filter] as Test)(Number(share.shareStatus), formatExpiryText(share.expireTime).isExpired, isOwn(share))

/** Each user once, by name. Who was added without being among those addressed is nobody's business here. */
export function recipientsOf({ shareeUsers = [], recipients = [] }: ShareRecord): OwnShare['recipients'] {
  const addressed = shareeUsers.map(String)
  const found = new Map<string, OwnShare['recipients'][number]>()
  for (const one of recipients) {
    const userId = String(one.recipientUserId ?? '')
    const name = one.recipientUserName?.trim()
    const key = userId || name
    if (!key || found.has(key) || (userId && addressed.length && !addressed.includes(userId))) continue
    found.set(key, { ...one, recipientUserName: name || `用户${userId.slice(-6)}` })
  }
  return [...found.values()]
}

/** The term that the editor begins with: the shortest that still holds what was agreed. */
export function termOf({ isPermanent, days }: ExpiryLabel): number {
  return (!isPermanent && SHARE_DURATIONS.find((term) => days! <= term.days)?.days) || PERMANENT_DAYS
}
