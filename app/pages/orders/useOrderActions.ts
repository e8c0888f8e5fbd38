import { sendOrShowError } from '../../composables/send-or-show-error'
import { getOrder } from '../../data/shop/order'
import { showToast, useAskUser, type Question } from '../../shell/overlays'
import { copyText } from '../../shell/system'
import type { OrderAction } from './order-view'

const NAMES: Record<Exclude<OrderAction, 'logistics'>, string> = {
  pay: '支付',
  cancel: '取消订单',
  confirm: '确认收货',
  contact: '联系商家',
  refund: '申请退款',
  aftersale: '申请售后',
  evaluate: '评价',
  buyAgain: '再次购买',
  progress: '查看售后进度',
  delete: '删除订单',
}

/** What the buttons of an order do. None changes the order: the app has no way yet to do that. */
export function useOrderActions() {
  const askUser = useAskUser()

  async function showLogistics(id: number) {
    let parcel = ''
    const look = async () => {
      const reply = await getOrder(id)
      parcel = reply.data?.logisticsNo ?? ''
      return reply
    }
    if (!(await sendOrShowError(look, { loading: '加载中...', failed: '加载失败' }))) return
    if (!parcel) return showToast({ title: '暂无物流信息' })
    const title = '查看物流'
    if (!(await askUser({ title, content: `物流单号：${parcel}`, icon: 'ri:truck-line', confirmText: '复制单号' })))
      return
    await copyText(parcel).then(
      () => showToast({ title: '已复制', icon: 'success' }),
      () => showToast({ title: '复制失败' }),
    )
  }

  /** `price` is what the order comes to, as it is shown. */
  return async function handleOrderAction(action: OrderAction, order: { id: number; price: string }): Promise<void> {
    if (action === 'logistics') return showLogistics(order.id)
    const questions: Partial<Record<OrderAction, Question>> = {
      pay: { title: '确认支付', content: `确认支付 ${order.price}？` },
      cancel: { title: '取消订单', content: '确认要取消这个订单吗？' },
      confirm: { title: '确认收货', content: '确认已收到商品？' },
    }
    const question = questions[action]
    if (!question || (await askUser(question))) showToast({ title: `${NAMES[action]}功能开发中` })
  }
}
