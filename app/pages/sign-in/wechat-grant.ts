import type { WechatGrant } from '../../data/users/sign-in'
import { getSignInProviders, requestWechatCode } from '../../shell/wechat'

/** What to tell the user when WeChat gave no code. */
function formatWechatError(error: unknown): string {
  const { message, code } = error as { message?: string; code?: unknown }
  if (!message) return code ? `微信授权失败(错误码: ${code})` : '微信授权失败'
  if (/cancel|用户取消/.test(message)) return '您已取消微信授权'
  return message.includes('auth denied') ? '微信授权被拒绝' : `微信授权失败: ${message}`
}

/** Asks WeChat who the user is. Rejects with a text that may be shown. */
async function getWechatAuthCode(): Promise<string> {
  const providers = await getSignInProviders().catch((cause) => {
    throw new Error('获取登录服务失败，请检查网络或稍后重试', { cause })
  })
  if (!providers.includes('weixin')) throw new Error('当前设备未安装微信或微信版本过低')
  const code = await requestWechatCode().catch((cause) => {
    throw new Error(formatWechatError(cause), { cause })
  })
  if (!code) throw new Error('微信授权失败，未获取到授权码')
  return code
}

/** Ties the backend's answer to this one attempt. */
function createSocialLoginState(): string {
  const digits = Array.from(crypto.getRandomValues(new Uint8Array(8)), (byte) => (byte % 36).toString(36))
  return `wx_${Date.now()}_${digits.join('')}`
}

export async function getWechatGrant(): Promise<WechatGrant> {
  return { type: 32, code: await getWechatAuthCode(), state: createSocialLoginState() }
}
