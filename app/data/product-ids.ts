import { STATIC_CONFIG } from '../services/environment'
import { send } from '../shell/http'
import { log } from '../shell/log'

/** The product that the service names as its main one; empty when it cannot be told. */
export async function getDefaultProductId(): Promise<string> {
  try {
    const { status, body } = await send({ url: `${STATIC_CONFIG.BASE_URL}/static/json/product-ids.json` })
    const { defaultProductId } = (body ?? {}) as { defaultProductId?: unknown }
    return status === 200 && defaultProductId ? String(defaultProductId) : ''
  } catch (error) {
    log('warn', 'data/product-ids', '加载产品配置失败:', error)
    return ''
  }
}
