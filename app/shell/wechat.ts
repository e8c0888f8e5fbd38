import { simulatedPhone } from './simulated-phone'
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
