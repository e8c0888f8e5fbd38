import { AUTH } from '../../services/endpoints/users'
import { request, requestOnce } from '../../services/request'
import { SMS_SCENE } from '../general/codes'
import type { LoginData } from './user'

/** `mobile`: eleven digits in mainland China, else with the country's code before it. */
export const sendSmsCode = (mobile: string, scene: number = SMS_SCENE.SIGN_IN) =>
  request({ url: AUTH.SEND_SMS, method: 'POST', data: { mobile, scene } })

/** A code serves once: whose answer was lost gets it with the same tap again. */
export const signInByPhone = (mobile: string, code: string, skipAuth = false) =>
  requestOnce<LoginData>({ url: AUTH.PHONE_LOGIN, method: 'POST', data: { mobile, code }, skipAuth })

/** One authorisation by WeChat. */
export interface WechatGrant {
  type: 32
  code: string
  state: string
}

/** Signs in the user of a WeChat account. Without an `accessToken` in the answer the account is nobody's yet. */
export const signInByWechat = (grant: WechatGrant) =>
  request<LoginData & { openId?: string }>({
    url: AUTH.SOCIAL_LOGIN_FOR_BIND,
    method: 'POST',
    data: grant,
    skipAuth: true,
  })

/** Ties a WeChat account to the user whom `login` signs in. */
export const bindWechat = (grant: WechatGrant & { openId: string }, { userId, accessToken }: LoginData) =>
  request({
    url: AUTH.SOCIAL_LOGIN_AND_BIND,
    method: 'POST',
    data: { ...grant, userId },
    skipAuth: true,
    header: { Authorization: `Bearer ${accessToken}` },
  })
