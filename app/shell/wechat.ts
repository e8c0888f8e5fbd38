import { simulatedPhone, type WechatCard } from './simulated-phone'
import { storage } from './storage'

const OWN_CODE = 'simulated_wechat_code'

/** Sign-in providers that this phone offers. */
export const signInProviders = async (): Promise<string[]> => (simulatedPhone.wechat.installed ? ['weixin'] : [])

/** Asks WeChat for an authorisation code. A refusal's text says whether the user cancelled. */
export async function wechatSignInCode(): Promise<string> {
  const { code, error } = simulatedPhone.wechat
  if (error) throw new Error(error)
  return code ?? ownCode()
}

/** Each phone belongs to somebody else, who stays the same. */
function ownCode(): string {
  const known = storage.get<string>(OWN_CODE)
  if (known) return known
  const code = crypto.getRandomValues(new Uint32Array(4)).join('-')
  storage.set(OWN_CODE, code)
  return code
}

/** What WeChat says when it does not do as asked. */
export interface WechatFailure {
  errMsg?: string
  code?: number | string
}

/** Lets the user send a card to a chat. Rejects with a `WechatFailure`, also when the user thinks better of it. */
export async function sendCard(card: WechatCard): Promise<void> {
  const { installed, error } = simulatedPhone.wechat
  const errMsg = installed ? error : 'share:fail client not installed'
  if (errMsg) throw Object.assign(new Error(errMsg), { errMsg, code: installed ? -2 : -8 })
  simulatedPhone.sentCards.push(card)
}
