import { formatPrice } from '../../data/general/money'
import type { PointActivityRecord } from '../../data/users/points'
import { showLoading, useAskUser } from '../../shell/overlays'
import type { Balance } from './useBalance'

const PROCESSING = 1000

/** What users read beside every offer, so that nobody waits for a parcel. */
export const ONLY_PLAYED = '模拟兑换，不会发货，积分随后恢复'

/**
 * Gives points for a thing. The backend takes no such order yet: the balance goes down on this phone, until the backend
 * next tells the true one.
 */
export function useExchange(balance: Balance) {
  const askUser = useAskUser()

  /** True once the user has agreed and it is done. */
  async function doExchange({ spuName, point, price }: PointActivityRecord): Promise<boolean> {
    const money = price ? ` + ${formatPrice(price)}` : ''
    const content = `确定要花费 ${point} 积分${money}兑换「${spuName}」吗？`
    if (!(await askUser({ title: '确认兑换', content }))) return false
    const endLoading = showLoading('兑换中...')
    await new Promise((done) => setTimeout(done, PROCESSING))
    endLoading()
    balance.change(-point)
    return true
  }
  return { doExchange }
}
