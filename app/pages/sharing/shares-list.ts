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

/** A share that the user has created, with some data of its space. */
export interface OwnShare extends ShareRecord {
  spaceName: string
  spaceType: SpaceKind
  /** The devices that the recipients of the share can use. */
  devices: SharedDevice[]
  recipients: (ShareRecipient & { recipientUserName: string })[]
}

const isOwnShare = (share: OwnShare | ReceivedShare): share is OwnShare => 'petSpaceId' in share

const { REVOKED, ACCEPTED, REJECTED, PENDING } = SHARE_STATUS

export const shareFilters = [
  { key: 'all', label: '全部' },
  { key: 'accepted', label: '已接受' },
  { key: 'pending', label: '待接受' },
  { key: 'rejected', label: '已拒绝' },
  { key: 'revoked', label: '已失效' },
] as const
export type ShareFilter = (typeof shareFilters)[number]['key']

export function matchesFilter(filter: ShareFilter, share: OwnShare | ReceivedShare): boolean {
  const status = Number(share.shareStatus)
  const { isExpired } = formatExpiryText(share.expireTime)
  switch (filter) {
    case 'all':
      return true
    case 'accepted':
      // Owners also see their expired shares here, because they may want to know who had accepted them.
      return status === ACCEPTED && (isOwnShare(share) || !isExpired)
    case 'pending':
      return status === PENDING && !isExpired
    case 'rejected':
      return status === REJECTED
    case 'revoked':
      return status === REVOKED || isExpired
  }
}

/**
 * Returns the recipients of a share with their names, each user only once. If the share is intended for certain users,
 * leaves out all others.
 */
export function getRecipients({ shareeUsers = [], recipients = [] }: ShareRecord): OwnShare['recipients'] {
  const invitedUserIds = shareeUsers.map(String)
  const recipientsByKey = new Map<string, OwnShare['recipients'][number]>()
  for (const recipient of recipients) {
    const userId = String(recipient.recipientUserId ?? '')
    const name = recipient.recipientUserName?.trim()
    const key = userId || name
    if (!key || recipientsByKey.has(key) || (userId && invitedUserIds.length && !invitedUserIds.includes(userId)))
      continue
    recipientsByKey.set(key, { ...recipient, recipientUserName: name || `用户${userId.slice(-6)}` })
  }
  return [...recipientsByKey.values()]
}

/** Returns the shortest duration in days that users can select and that covers the remaining time of a share. */
export function roundUpToSelectableDays({ isPermanent, days }: ExpiryLabel): number {
  return (!isPermanent && SHARE_DURATIONS.find((duration) => days! <= duration.days)?.days) || PERMANENT_DAYS
}
