import type { PayChannelRecord } from '../../app/data/shop/payment'
import { PAY_CHANNEL } from '../../app/services/endpoints/shop'
import { type RouteModule, NOT_POSSIBLE, ok, publicRoute, refuse } from '../core/routes'

const CHANNELS: PayChannelRecord[] = [
  { id: 1, code: 'wx_app', appId: 1, status: 1, feeRate: 0.6 },
  { id: 2, code: 'alipay_app', appId: 1, status: 1, feeRate: 0.6 },
  { id: 3, code: 'bank_card', appId: 1, status: 1, feeRate: 0.5 },
  { id: 4, code: 'wx_pub', appId: 1, status: 0, feeRate: 0.6 },
]

/** Routes for the ways to pay. Real payments are not possible. */
export const payment: RouteModule = ({ api }) => {
  api.get(PAY_CHANNEL.LIST, publicRoute, () => ok(CHANNELS))
  api.get(PAY_CHANNEL.GET, publicRoute, ({ input }) =>
    ok(CHANNELS.find(({ code }) => code === input.text('code')) ?? refuse(NOT_POSSIBLE, '支付方式不存在')),
  )
}
