import { PET_SPACE_SHARE } from '../../services/endpoints/spaces'
import { fillPath } from '../../services/fill-path'
import { request } from '../../services/request'
import { BINDING, SHARE_STATUS } from '../general/codes'
import { addDays, formatExpiryText } from '../general/time-labels'

/** Addressed to one account by its mobile number; or sent as a WeChat card to whoever opens it. */
export type ShareType = 'ACCOUNT' | 'WECHAT' | 'LINK'

/** A device that a share withholds. */
export interface ShareItem {
  objectId: string | number
  objectType: number
}

export interface ShareRecipient {
  id: string | number
  recipientUserId?: string | number
  recipientUserName?: string
  recipientAvatar?: string
  /** One of `SHARE_STATUS`. */
  acceptStatus: number
}

/** A share as the space's owner sees it. */
export interface ShareRecord {
  id: number
  petSpaceId: number
  shareType: ShareType
  /** What the invitation carries. */
  shareCode: string
  /** One of `SHARE_STATUS`. */
  shareStatus: number
  /** Milliseconds since the epoch; a very small one stands for "never". */
  expireTime?: number | null
  createTime: number | string
  excludeItems?: ShareItem[]
  /** User ids of those it is addressed to. */
  shareeUsers?: (string | number)[]
  recipients?: ShareRecipient[]
}

/** An invitation into somebody else's space. */
export interface ReceivedShare {
  shareId: number
  shareCode: string
  sharerUserName: string
  sharerAvatar: string
  spaceId: number
  spaceName: string
  /** Milliseconds since the epoch; a very small one stands for "never". */
  expireTime?: number | null
  createTime: number | string
  /** Both are one of `SHARE_STATUS`. */
  recipientStatus: number
  shareStatus: number
  recipientId: string | number
}

/** What an invitation tells whoever has its code, also without an account. */
export type Invitation = Pick<ReceivedShare, 'shareId' | 'sharerUserName' | 'sharerAvatar' | 'spaceId' | 'spaceName'>

/** More days than anybody lives. */
export const FOREVER = 99_999

/** Days for which a space can be shared. */
export const SHARE_TERMS = [
  { days: 1, label: '1天' },
  { days: 7, label: '7天' },
  { days: 30, label: '30天' },
  { days: 180, label: '180天' },
  { days: FOREVER, label: '永久' },
]

/** The same time of day, so many days from now. */
export const expiryIn = (days: number): number => addDays(new Date(), days).getTime()

/** It still waits for the user's answer. */
export const isPending = ({ recipientStatus, expireTime }: ReceivedShare): boolean =>
  recipientStatus === SHARE_STATUS.PENDING && !formatExpiryText(expireTime).isExpired

// ---- Calls --------------------------------------------------------------------------------------------------------

/** A call about one share, by its id or its code. */
const post = <Answer>(endpoint: string, key: string | number, data: object = {}, query = {}) =>
  request<Answer>({ url: fillPath(`${endpoint}/{key}`, { key, ...query }), method: 'POST', data })

const withheld = (deviceIds: (string | number)[]): ShareItem[] =>
  deviceIds.map((objectId) => ({ objectId, objectType: BINDING.DEVICE }))

/** The shares that the user has made. */
export const listShares = () => request<ShareRecord[]>({ url: PET_SPACE_SHARE.LIST })

export const listReceivedShares = () => request<ReceivedShare[]>({ url: PET_SPACE_SHARE.RECEIVED_LIST, isQuiet: true })

export function createShare(
  share: Pick<ShareRecord, 'petSpaceId' | 'shareType' | 'expireTime'> & { sharee?: string },
  withheldDevices: (string | number)[],
) {
  const excludeItems = withheldDevices.length ? withheld(withheldDevices) : undefined
  return request<ShareRecord>({ url: PET_SPACE_SHARE.CREATE, method: 'POST', data: { ...share, excludeItems } })
}

export const editShare = (shareId: number, expireTime: number, withheldDevices: (string | number)[]) =>
  request({
    url: PET_SPACE_SHARE.EDIT,
    method: 'POST',
    data: { shareId, expireTime, excludeItems: withheld(withheldDevices), revoke: false },
  })

/** The devices that a share lets others use. */
export const getSharedDevices = (shareId: number) =>
  post<{ devices?: { deviceId: string | number }[] }>(PET_SPACE_SHARE.INFO, shareId)

/** Ends what one user has of a share: the owner does that, or the user gives it up. */
export const endAccess = (shareId: number, recipientId: string | number) =>
  post(PET_SPACE_SHARE.REVOKE, shareId, { shareId, reportId: recipientId })

/** The owner takes the share away from all; a receiver names their own entry and takes away no more than that. */
export const deleteShare = (shareId: number, recipientId?: string | number) =>
  post(PET_SPACE_SHARE.DELETE, shareId, { shareId, reportId: recipientId })

export const acceptInvitation = (code: string | number) =>
  post(PET_SPACE_SHARE.ACCEPT, code, {}, { type: SHARE_STATUS.ACCEPTED })
export const rejectInvitation = (code: string | number) =>
  post(PET_SPACE_SHARE.ACCEPT, code, {}, { type: SHARE_STATUS.REJECTED })

export const findInvitation = (shareCode: string) =>
  request<Invitation>({ url: fillPath(PET_SPACE_SHARE.WX_INFO, { shareCode }), method: 'POST', skipAuth: true })
