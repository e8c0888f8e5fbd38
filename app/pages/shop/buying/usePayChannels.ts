import { ref, shallowRef } from 'vue'
import { getPayChannel, listPayChannels, type PayChannelRecord } from '../../../data/shop/payment'
import { canPay } from '../../../shell/payment'

/** A way to pay as it is offered. */
interface PayChannel extends PayChannelRecord {
  name: string
  description: string
  icon: string
  color: string
}

type Look = Pick<PayChannel, 'name' | 'description' | 'icon' | 'color'>

const WECHAT = { name: '微信支付', icon: 'ri:wechat-pay-fill', color: '#1aad19' }
const ALIPAY = { name: '支付宝', icon: 'ri:alipay-fill', color: '#1296db' }

const LOOKS: Record<string, Look> = {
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
    ...(LOOKS[record.code] ?? { name: record.code, description: '在线支付', icon: 'ri:wallet-3-fill', color: '#666' }),
  }))

/** Offered where the backend names none. */
const BUILT_IN = ['wx_pub', 'alipay_pc', 'bank_card'].map((code, place) => ({ id: place + 1, code, status: 1 }))
/** Asked for one by one when their list cannot be had. */
const SINGLE = ['wx_pub', 'alipay_pc', 'alipay_wap', 'wx_lite']

const isEnabled = (record: PayChannelRecord | undefined) => record?.status === 1

async function findChannels(): Promise<PayChannelRecord[]> {
  if (!canPay) return []
  try {
    const { data } = await listPayChannels()
    return Array.isArray(data) ? data.filter(isEnabled) : []
  } catch {
    const found: PayChannelRecord[] = []
    for (const code of SINGLE) {
      const reply = await getPayChannel(code).catch(() => null)
      if (reply?.data && isEnabled(reply.data)) found.push(reply.data)
    }
    return found
  }
}

/** The ways to pay, from the backend or built in. */
export function usePayChannels() {
  const paymentMethods = shallowRef<PayChannel[]>([])
  const isLoadingChannels = ref(true)
  void findChannels().then((found) => {
    paymentMethods.value = formatPaymentChannels(found.length || !canPay ? found : BUILT_IN)
    isLoadingChannels.value = false
  })
  return { paymentMethods, isLoadingChannels }
}
