import type { WechatGrant } from '../../data/users/sign-in'
import { getSignInProviders, requestWechatSignInCode } from '../../shell/wechat'

/** Returns an error message for the user if WeChat has sent no code. */
function formatWechatError(error: unknown): string {
  const { message, code } = error as { message?: string; code?: unknown }
  if (!message) return code ? `微信授权失败(错误码: ${code})` : '微信授权失败'
  if (/cancel|用户取消/.test(message)) return '您已取消微信授权'
  return message.includes('auth denied') ? '微信授权被拒绝' : `微信授权失败: ${message}`
}

/** Requests a code from WeChat that identifies the user. Rejects with an error message for the user. */
async function getWechatAuthCode(): Promise<string> {
  const providers = await getSignInProviders().catch((cause) => {
    throw new Error('获取登录服务失败，请检查网络或稍后重试', { cause })
  })
  if (!providers.includes('weixin')) throw new Error('当前设备未安装微信或微信版本过低')
  const code = await requestWechatSignInCode().catch((cause) => {
    throw new Error(formatWechatError(cause), { cause })
  })
  if (!code) throw new Error('微信授权失败，未获取到授权码')
  return code
}

/** Creates a random text that connects the backend's reply to this sign-in. */
function createSocialLoginState(): string {
  const digits = Array.from(crypto.getRandomValues(new Uint8Array(8)), (byte) => (byte % 36).toString(36))
  return `wx_${Date.now()}_${digits.join('')}`
}

export async function getWechatGrant(): Promise<WechatGrant> {
  return { type: 32, code: await getWechatAuthCode(), state: createSocialLoginState() }
}
