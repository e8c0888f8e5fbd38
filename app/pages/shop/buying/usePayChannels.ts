import { ref, shallowRef } from 'vue'
import { getPayChannel, listPayChannels, type PayChannelRecord } from '../../../data/shop/payment'
import { canPay } from '../../../shell/payment'

/** A payment method in the form that the cashier page shows. */
interface PayChannel extends PayChannelRecord {
  name: string
  description: string
  icon: string
  color: string
}

type ChannelLabel = Pick<PayChannel, 'name' | 'description' | 'icon' | 'color'>

const WECHAT = { name: '微信支付', icon: 'ri:wechat-pay-fill', color: '#1aad19' }
const ALIPAY = { name: '支付宝', icon: 'ri:alipay-fill', color: '#1296db' }

const CHANNEL_LABELS: Record<string, ChannelLabel> = {
  wx_pub: { ...WECHAT, description: '推荐使用微信支付' },
  wx_lite: { ...WECHAT, description: '微信小程序支付' },
  wx_app: { ...WECHAT, description: '微信APP支付' },
  alipay_pc: { ...ALIPAY, description: '支持花呗分期' },
  alipay_wap: { ...ALIPAY, description: '支付宝手机网站支付' },
  alipay_app: { ...ALIPAY, description: '支付宝APP支付' },
  bank_card: { name: '银行卡支付', description: '储蓄卡、信用卡均可', icon: 'ri:bank-card-fill', color: '#ff4757' },
}

const formatPaymentChannels = (records: PayChannelRecord[]): PayChannel[] =>
  records.map((record) => ({
    ...record,
    ...(CHANNEL_LABELS[record.code] ?? {
      name: record.code,
      description: '在线支付',
      icon: 'ri:wallet-3-fill',
      color: '#666',
    }),
  }))

/** Payment methods that are offered if the backend returns none. */
const BUILT_IN_CHANNELS = ['wx_pub', 'alipay_pc', 'bank_card'].map((code, index) => ({
  id: index + 1,
  code,
  status: 1,
}))
/** Codes of the payment methods that are requested one by one if their list can't be loaded. */
const SINGLE_CHANNEL_CODES = ['wx_pub', 'alipay_pc', 'alipay_wap', 'wx_lite']

const isChannelEnabled = (record: PayChannelRecord | undefined) => record?.status === 1

async function loadEnabledChannels(): Promise<PayChannelRecord[]> {
  if (!canPay) return []
  try {
    const { data } = await listPayChannels()
    return Array.isArray(data) ? data.filter(isChannelEnabled) : []
  } catch {
    const channels: PayChannelRecord[] = []
    for (const code of SINGLE_CHANNEL_CODES) {
      const reply = await getPayChannel(code).catch(() => null)
      if (reply?.data && isChannelEnabled(reply.data)) channels.push(reply.data)
    }
    return channels
  }
}

/** Loads the payment methods from the backend. If it has none, uses the built-in ones. */
export function usePayChannels() {
  const paymentMethods = shallowRef<PayChannel[]>([])
  const isLoadingChannels = ref(true)
  void loadEnabledChannels().then((channels) => {
    paymentMethods.value = formatPaymentChannels(channels.length || !canPay ? channels : BUILT_IN_CHANNELS)
    isLoadingChannels.value = false
  })
  return { paymentMethods, isLoadingChannels }
}
