import { PET_SPACE_SHARE } from '../../services/endpoints/spaces'
import { fillPath } from '../../services/fill-path'
import { request } from '../../services/request'
import { BINDING, SHARE_STATUS } from '../general/codes'
import { addDays, formatExpiryText } from '../general/time-labels'

/**
 * `ACCOUNT` shares are for the account with a certain mobile number. The others are for anybody who opens the
 * invitation.
 */
export type ShareType = 'ACCOUNT' | 'WECHAT' | 'LINK'

/** A device in the space that the recipients of a share can't use. */
export interface ExcludedItem {
  objectId: string | number
  objectType: number
}

export interface ShareRecipient {
  id: string | number
  recipientUserId?: string | number
  recipientUserName?: string
  recipientAvatar?: string
  /** A value of `SHARE_STATUS`. */
  acceptStatus: number
}

/** A share as the owner of the space sees it. */
export interface ShareRecord {
  id: number
  petSpaceId: number
  shareType: ShareType
  /** Code in the invitation. The recipient needs it to accept or reject the share. */
  shareCode: string
  /** A value of `SHARE_STATUS`. */
  shareStatus: number
  /** Milliseconds since the epoch. If the value is missing or very small, such as 0, the share never expires. */
  expireTime?: number | null
  createTime: number | string
  excludeItems?: ExcludedItem[]
  /** User ids of the people that the share is for. */
  shareeUsers?: (string | number)[]
  recipients?: ShareRecipient[]
}

/** An invitation to another user's space, as the recipient sees it. */
export interface ReceivedShare {
  shareId: number
  shareCode: string
  sharerUserName: string
  sharerAvatar: string
  spaceId: number
  spaceName: string
  /** Milliseconds since the epoch. If the value is missing or very small, such as 0, the share never expires. */
  expireTime?: number | null
  createTime: number | string
  /** Values of `SHARE_STATUS` for this recipient and for the whole share. */
  recipientStatus: number
  shareStatus: number
  recipientId: string | number
}

/** The data of an invitation that anybody with its code can load, even without an account. */
export type Invitation = Pick<ReceivedShare, 'shareId' | 'sharerUserName' | 'sharerAvatar' | 'spaceId' | 'spaceName'>

/** Number of days for shares that never expire. */
export const PERMANENT_DAYS = 99_999

/** The periods for which a space can be shared. */
export const SHARE_DURATIONS = [
  { days: 1, label: '1天' },
  { days: 7, label: '7天' },
  { days: 30, label: '30天' },
  { days: 180, label: '180天' },
  { days: PERMANENT_DAYS, label: '永久' },
]

/** Returns the time at which a new share expires, in milliseconds since the epoch. */
export const getExpiryTime = (daysFromNow: number): number => addDays(new Date(), daysFromNow).getTime()

/** Whether the user can still accept or reject an invitation. */
export const isPendingInvitation = ({ recipientStatus, expireTime }: ReceivedShare): boolean =>
  recipientStatus === SHARE_STATUS.PENDING && !formatExpiryText(expireTime).isExpired

// ---- Requests -----------------------------------------------------------------------------------------------------

/** Sends a request about one share. Some endpoints expect the id of the share, others its code. */
const postShareRequest = <Answer>(endpoint: string, idOrCode: string | number, data: object = {}, query = {}) =>
  request<Answer>({ url: fillPath(`${endpoint}/{key}`, { key: idOrCode, ...query }), method: 'POST', data })

const toExcludedItems = (deviceIds: (string | number)[]): ExcludedItem[] =>
  deviceIds.map((objectId) => ({ objectId, objectType: BINDING.DEVICE }))

/** Lists the shares that the user has created. */
export const listShares = () => request<ShareRecord[]>({ url: PET_SPACE_SHARE.LIST })

export const listReceivedShares = () => request<ReceivedShare[]>({ url: PET_SPACE_SHARE.RECEIVED_LIST, isQuiet: true })

export function createShare(
  share: Pick<ShareRecord, 'petSpaceId' | 'shareType' | 'expireTime'> & { sharee?: string },
  excludedDeviceIds: (string | number)[],
) {
  const excludeItems = excludedDeviceIds.length ? toExcludedItems(excludedDeviceIds) : undefined
  return request<ShareRecord>({ url: PET_SPACE_SHARE.CREATE, method: 'POST', data: { ...share, excludeItems } })
}

export const editShare = (shareId: number, expireTime: number, excludedDeviceIds: (string | number)[]) =>
  request({
    url: PET_SPACE_SHARE.EDIT,
    method: 'POST',
    data: { shareId, expireTime, excludeItems: toExcludedItems(excludedDeviceIds), revoke: false },
  })

/** Loads the devices that the recipients of a share can use. */
export const getSharedDevices = (shareId: number) =>
  postShareRequest<{ devices?: { deviceId: string | number }[] }>(PET_SPACE_SHARE.INFO, shareId)

/** Ends the access of one recipient. The owner of the space and the recipient can do this. */
export const endRecipientAccess = (shareId: number, recipientId: string | number) =>
  postShareRequest(PET_SPACE_SHARE.REVOKE, shareId, { shareId, reportId: recipientId })

/**
 * Deletes a share. The owner deletes it for all recipients. A recipient passes their own id as `onlyForRecipientId` and
 * deletes only their own access.
 */
export const deleteShare = (shareId: number, onlyForRecipientId?: string | number) =>
  postShareRequest(PET_SPACE_SHARE.DELETE, shareId, { shareId, reportId: onlyForRecipientId })

export const acceptInvitation = (shareCode: string | number) =>
  postShareRequest(PET_SPACE_SHARE.ACCEPT, shareCode, {}, { type: SHARE_STATUS.ACCEPTED })
export const rejectInvitation = (shareCode: string | number) =>
  postShareRequest(PET_SPACE_SHARE.ACCEPT, shareCode, {}, { type: SHARE_STATUS.REJECTED })

export const findInvitation = (shareCode: string) =>
  request<Invitation>({ url: fillPath(PET_SPACE_SHARE.WX_INFO, { shareCode }), method: 'POST', skipAuth: true })
