import { AUTH } from '../../services/endpoints/users'
import { request, requestWithoutDuplicates } from '../../services/request'
import { SMS_SCENE } from '../general/codes'
import type { LoginData } from './user'

/**
 * Sends a code by SMS. `mobile` has eleven digits in mainland China. Numbers of other countries start with the country
 * code.
 */
export const sendSmsCode = (mobile: string, purpose: number = SMS_SCENE.SIGN_IN) =>
  request({ url: AUTH.SEND_SMS, method: 'POST', data: { mobile, scene: purpose } })

/**
 * Signs the user in with a code from an SMS. A code can be used only once. If the reply is lost and the user tries
 * again, the backend repeats its first reply. `isConnectingWechat` is true if a WeChat account will be connected to
 * this user. Then the request contains no access token.
 */
export const signInByPhone = (mobile: string, smsCode: string, isConnectingWechat = false) =>
  requestWithoutDuplicates<LoginData>({
    url: AUTH.PHONE_LOGIN,
    method: 'POST',
    data: { mobile, code: smsCode },
    skipAuth: isConnectingWechat,
  })

/** The data with which WeChat confirms who the user is. */
export interface WechatGrant {
  type: 32
  code: string
  state: string
}

/**
 * Signs in the user of a WeChat account. If the reply has no `accessToken`, the account is not connected to a user yet.
 */
export const signInByWechat = (grant: WechatGrant) =>
  request<LoginData & { openId?: string }>({
    url: AUTH.SOCIAL_LOGIN_FOR_BIND,
    method: 'POST',
    data: grant,
    skipAuth: true,
  })

/**
 * Connects a WeChat account to the user to whom the login data belongs. The session of this user has not begun yet, so
 * the request needs their access token.
 */
export const bindWechat = (grant: WechatGrant & { openId: string }, { userId, accessToken }: LoginData) =>
  request({
    url: AUTH.SOCIAL_LOGIN_AND_BIND,
    method: 'POST',
    data: { ...grant, userId },
    skipAuth: true,
    header: { Authorization: `Bearer ${accessToken}` },
  })
