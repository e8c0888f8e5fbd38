import { simulatedPhone, type WechatCard } from './simulated-phone'
import { storage } from './storage'

const SIMULATED_CODE_KEY = 'simulated_wechat_code'

/** Returns the sign-in providers that are installed on this phone. */
export const getSignInProviders = async (): Promise<string[]> => (simulatedPhone.wechat.installed ? ['weixin'] : [])

/** Requests an authorisation code from WeChat. If the user cancels, the error message says so. */
export async function requestWechatSignInCode(): Promise<string> {
  const { code, error } = simulatedPhone.wechat
  if (error) throw new Error(error)
  return code ?? getSimulatedWechatCode()
}

/** Returns the code of the simulated WeChat user. Each phone has its own user, who stays the same. */
function getSimulatedWechatCode(): string {
  const storedCode = storage.get<string>(SIMULATED_CODE_KEY)
  if (storedCode) return storedCode
  const code = crypto.getRandomValues(new Uint32Array(4)).join('-')
  storage.set(SIMULATED_CODE_KEY, code)
  return code
}

/** An error from WeChat. */
export interface WechatFailure {
  errMsg?: string
  code?: number | string
}

/** Lets the user send a card to a WeChat chat. Rejects with a `WechatFailure` if that fails or the user cancels. */
export async function sendWechatCard(card: WechatCard): Promise<void> {
  const { installed, error } = simulatedPhone.wechat
  const errMsg = installed ? error : 'share:fail client not installed'
  if (errMsg) throw Object.assign(new Error(errMsg), { errMsg, code: installed ? -2 : -8 })
  simulatedPhone.sentCards.push(card)
}
