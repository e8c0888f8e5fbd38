import { simulatedPhone } from './simulated-phone'

/** Sign-in providers that this phone offers. */
export const signInProviders = async (): Promise<string[]> => (simulatedPhone.wechat.installed ? ['weixin'] : [])

/** Asks WeChat for an authorisation code. A refusal's text says whether the user cancelled. */
export async function wechatSignInCode(): Promise<string> {
  const { code, error } = simulatedPhone.wechat
  if (error) throw new Error(error)
  return code
}
