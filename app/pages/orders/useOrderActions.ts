import { sendOrShowError } from '../../composables/send-or-show-error'
import { getOrder } from '../../data/shop/order'
import { showToast, useAskUser, type Question } from '../../shell/overlays'
import { copyText } from '../../shell/system'
import type { OrderAction } from './order-view'

const ACTION_NAMES: Record<Exclude<OrderAction, 'logistics'>, string> = {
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

/**
 * Returns a function that runs the action of an order's button. Only `logistics` is supported yet. For the other
 * actions, a toast says that they are not available.
 */
export function useOrderActions() {
  const askUser = useAskUser()

  async function showTrackingNumber(orderId: number) {
    let trackingNumber = ''
    const loadTrackingNumber = async () => {
      const reply = await getOrder(orderId)
      trackingNumber = reply.data?.logisticsNo ?? ''
      return reply
    }
    if (!(await sendOrShowError(loadTrackingNumber, { loading: '加载中...', failed: '加载失败' }))) return
    if (!trackingNumber) return showToast({ title: '暂无物流信息' })
    const title = '查看物流'
    if (
      !(await askUser({
        title,
        content: `物流单号：${trackingNumber}`,
        icon: 'ri:truck-line',
        confirmText: '复制单号',
      }))
    )
      return
    await copyText(trackingNumber).then(
      () => showToast({ title: '已复制', icon: 'success' }),
      () => showToast({ title: '复制失败' }),
    )
  }

  /** Runs the action of a button. `order.price` is the price of the whole order as text. */
  return async function handleOrderAction(action: OrderAction, order: { id: number; price: string }): Promise<void> {
    if (action === 'logistics') return showTrackingNumber(order.id)
    const questions: Partial<Record<OrderAction, Question>> = {
      pay: { title: '确认支付', content: `确认支付 ${order.price}？` },
      cancel: { title: '取消订单', content: '确认要取消这个订单吗？' },
      confirm: { title: '确认收货', content: '确认已收到商品？' },
    }
    const question = questions[action]
    if (!question || (await askUser(question))) showToast({ title: `${ACTION_NAMES[action]}功能开发中` })
  }
}
