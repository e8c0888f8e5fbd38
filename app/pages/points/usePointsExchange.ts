import { formatPrice } from '../../data/general/money'
import type { PointActivityRecord } from '../../data/users/points'
import { showLoading, useAskUser } from '../../shell/overlays'
import type { PointsBalance } from './usePointsBalance'

const EXCHANGE_MS = 1000

/** This text is shown beside every offer, so that users don't expect a delivery. */
export const SIMULATION_NOTE = '模拟兑换，不会发货，积分随后恢复'

/**
 * Lets the user exchange points for a product. The exchange is only simulated, because the backend doesn't support it
 * yet. The points are subtracted on this phone and come back when the balance is next loaded.
 */
export function usePointsExchange(balance: PointsBalance) {
  const askUser = useAskUser()

  /** Asks the user to confirm the exchange, then subtracts the points. Resolves to false if the user has cancelled. */
  async function doExchange({ spuName, point, price }: PointActivityRecord): Promise<boolean> {
    const money = price ? ` + ${formatPrice(price)}` : ''
    const content = `确定要花费 ${point} 积分${money}兑换「${spuName}」吗？`
    if (!(await askUser({ title: '确认兑换', content }))) return false
    const endLoading = showLoading('兑换中...')
    await new Promise((resolve) => setTimeout(resolve, EXCHANGE_MS))
    endLoading()
    balance.addPoints(-point)
    return true
  }
  return { doExchange }
}
