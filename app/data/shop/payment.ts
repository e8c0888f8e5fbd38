import { PAY_CHANNEL } from '../../services/endpoints/shop'
import { request } from '../../services/request'

/** A payment method, as the backend returns it. */
export interface PayChannelRecord {
  id: number
  /** An identifier such as "wx_app". The app chooses the name that users see. */
  code: string
  appId?: number | string
  /** 1 if the payment method can be used. */
  status: number
  feeRate?: number
  config?: unknown
}

export const listPayChannels = () => request<PayChannelRecord[]>({ url: PAY_CHANNEL.LIST })

export const getPayChannel = (code: string) =>
  request<PayChannelRecord>({ url: PAY_CHANNEL.GET, data: { code }, isQuiet: true })
