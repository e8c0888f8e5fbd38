import { randomUUID } from 'node:crypto'
import type { FastifyReply, FastifyRequest } from 'fastify'
import { SMS_SCENE } from '../../app/data/general/codes'
import { AUTH } from '../../app/services/endpoints/users'
import { ACCOUNTS, addAccount } from './accounts'
import { type RouteModule, NOT_POSSIBLE, ok, publicRoute, refuse } from '../core/routes'
import { getClientAddress, readAccessToken } from '../core/request-limits'
import { PUSH_CLIENTS } from '../core/push'
import { createSessions } from './sessions'
import { createSmsCodes } from '../core/sms'
import { defineTable } from '../core/store'
import { defineDailyLimit, createDailyLimit } from '../core/daily-limit'

/** Links between WeChat accounts and users. The id is the open id of the WeChat account. */
const WECHAT_LINKS = defineTable<{ id: string; userId: number }>('wechatLinks')

/**
 * How many SMS codes can be requested from one IP address in a day. Each code costs money, and too many would push
 * other codes out of the table.
 */
const MAX_CODES_PER_DAY = 1000
const SENT_CODES = defineDailyLimit('sentSmsCodes')

/** Returns the open id of a WeChat account. This simulates WeChat: the same code always returns the same account. */
function getOpenId(code: string) {
  return code ? `openid-${code}` : refuse(NOT_POSSIBLE, '微信授权已失效，请重试')
}

/**
 * Returns two ids by which a phone is recognised at its next sign-in: a key in a cookie, which is set here, and the IP
 * address.
 */
function getOrCreatePhoneIds(request: FastifyRequest, reply: FastifyReply): string[] {
  const key = /\bphone=([\w-]{36})/.exec(request.headers.cookie ?? '')?.[1] ?? randomUUID()
  void reply.header('Set-Cookie', `phone=${key}; Path=/api; Max-Age=31536000; HttpOnly; SameSite=Strict`)
  return [key, getClientAddress(request)]
}

/** Routes to sign in and out, to renew tokens and to change the mobile number. */
export const signIn: RouteModule = ({ api, store, bus }) => {
  const accounts = store.open(ACCOUNTS)
  const wechatLinks = store.open(WECHAT_LINKS)
  const pushClients = store.open(PUSH_CLIENTS)
  const sessions = createSessions(store)
  const smsCodes = createSmsCodes(store)
  const sentCodes = createDailyLimit(store, SENT_CODES, MAX_CODES_PER_DAY)

  api.post(AUTH.SEND_SMS, publicRoute, (request) => {
    const { input } = request
    const clientAddress = getClientAddress(request)
    const scene = input.number('scene') ?? SMS_SCENE.SIGN_IN
    if (!(Object.values(SMS_SCENE) as number[]).includes(scene)) refuse(400, '参数 scene 不正确')
    if (sentCodes.isLimitReached(clientAddress)) refuse(NOT_POSSIBLE, '验证码发送过于频繁，请明天再试')
    smsCodes.sendCode(input.text('mobile'), scene)
    sentCodes.addToCount(clientAddress)
    return ok(true)
  })

  api.post(AUTH.PHONE_LOGIN, publicRoute, (request, reply) => {
    const { input } = request
    const mobile = input.text('mobile')
    smsCodes.useCode(getOrCreatePhoneIds(request, reply), mobile, SMS_SCENE.SIGN_IN, input.text('code'))
    const account = accounts.where('mobile', mobile)[0] ?? addAccount(accounts, mobile)
    return ok(sessions.startSession(account.id))
  })

  api.post(AUTH.SOCIAL_LOGIN_FOR_BIND, publicRoute, ({ input }) => {
    const openid = getOpenId(input.text('code'))
    const link = wechatLinks.get(openid)
    return ok(link ? { ...sessions.startSession(link.userId), openid } : { openid })
  })

  // Uses only the open id that belongs to the code. An open id in the request could be that of another person.
  api.post(AUTH.SOCIAL_LOGIN_AND_BIND, ({ input, user }) => {
    if (input.text('userId') !== String(user.id)) refuse(NOT_POSSIBLE, '登录信息与绑定的账号不一致')
    const openid = getOpenId(input.text('code'))
    const link = wechatLinks.get(openid)
    if (link && link.userId !== user.id) refuse(NOT_POSSIBLE, '该微信已绑定其他账号')
    if (!link) wechatLinks.add({ id: openid, userId: user.id })
    return ok(true)
  })

  api.post(AUTH.REFRESH_TOKEN, publicRoute, ({ input }) => ok(sessions.renewTokens(input.text('refreshToken'))))

  api.put(AUTH.UPDATE_MOBILE, (request, reply) => {
    const { input, user } = request
    const phoneIds = getOrCreatePhoneIds(request, reply)
    const mobile = input.text('mobile')
    if (mobile === user.mobile) refuse(NOT_POSSIBLE, '新手机号不能与原手机号相同')
    // Checks both codes before one is used up, and before the reply reveals whether the new number is registered.
    smsCodes.checkCode(phoneIds, user.mobile, SMS_SCENE.CHANGE_NUMBER, input.text('oldCode'))
    smsCodes.checkCode(phoneIds, mobile, SMS_SCENE.CHANGE_NUMBER, input.text('code'))
    if (accounts.where('mobile', mobile).length) refuse(NOT_POSSIBLE, '该手机号已被其他账号使用')
    smsCodes.useCode(phoneIds, mobile, SMS_SCENE.CHANGE_NUMBER, input.text('code'))
    // Forgets the phones that were known for the old number, because it may get another owner.
    smsCodes.forgetNumber(user.mobile)
    accounts.update(user.id, { mobile })
    // Signs out all other phones, and removes links to WeChat accounts and push messages. The app signs out this phone
    // by itself.
    sessions.endOtherSessions(readAccessToken(request))
    for (const table of [wechatLinks, pushClients])
      for (const { id } of table.where('userId', user.id)) table.remove(id)
    return ok(true)
  })

  api.post(AUTH.LOGOUT, publicRoute, (request) => {
    sessions.endSession(readAccessToken(request))
    return ok(true)
  })

  bus.on('account-deleted', (userId) => smsCodes.forgetNumber(accounts.get(userId)!.mobile))
}
