import { API_ENDPOINTS } from '../services/endpoints'
import { request } from '../services/request'
import { formatExpiryText } from './time-labels'

export const SHARE_STATUS = { REVOKED: 0, ACCEPTED: 1, REJECTED: 2, PENDING: 3 } as const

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
  recipientId: number
}

export const listReceivedShares = () =>
  request<ReceivedShare[]>({ url: API_ENDPOINTS.PET_SPACE_SHARE.RECEIVED_LIST, isQuiet: true })

/** It still waits for the user's answer. */
export const isPending = ({ recipientStatus, expireTime }: ReceivedShare): boolean =>
  recipientStatus === SHARE_STATUS.PENDING && !formatExpiryText(expireTime).isExpired
