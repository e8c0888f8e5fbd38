import { PAY_CHANNEL } from '../../services/endpoints/shop'
import { request } from '../../services/request'

/** A way to pay, as the backend keeps it. */
export interface PayChannelRecord {
  id: number
  /** Such as "wx_app"; what users call it is the app's matter. */
  code: string
  appId?: number | string
  /** 1: can be used. */
  status: number
  feeRate?: number
  config?: unknown
}

export const listPayChannels = () => request<PayChannelRecord[]>({ url: PAY_CHANNEL.LIST })

export const getPayChannel = (code: string) =>
  request<PayChannelRecord>({ url: PAY_CHANNEL.GET, data: { code }, isQuiet: true })
