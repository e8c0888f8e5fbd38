import { randomUUID } from 'node:crypto'
import type { FastifyReply, FastifyRequest } from 'fastify'
import { SMS_SCENE } from '../../app/data/general/codes'
import { AUTH } from '../../app/services/endpoints/users'
import { ACCOUNTS, addAccount } from './accounts'
import { type Area, NOT_POSSIBLE, ok, open, refuse } from '../core/area'
import { placeOf, tokenOf } from '../core/door'
import { PUSH_CLIENTS } from '../core/push'
import { sessionsOf } from './sessions'
import { smsCodesOf } from '../core/sms'
import { defineTable } from '../core/store'
import { defineTries, triesOf } from '../core/tries'

/** Which user a WeChat account signs in. Its id is the account's open id. */
const WECHAT_LINKS = defineTable<{ id: string; userId: number }>('wechatLinks')

/** Codes that phones at one address may ask for in a day: each costs money, and very many would push out the others'. */
const MOST_CODES = 1000
const SENT_CODES = defineTries('sentSmsCodes')

/** In place of asking WeChat: a code always names the same WeChat account. */
function openIdOf(code: string) {
  return code ? `openid-${code}` : refuse(NOT_POSSIBLE, '微信授权已失效，请重试')
}

/** The names by which a phone is known again after a sign-in: a key that it keeps, and its present address. */
function namesOf(request: FastifyRequest, reply: FastifyReply): string[] {
  const key = /\bphone=([\w-]{36})/.exec(request.headers.cookie ?? '')?.[1] ?? randomUUID()
  void reply.header('Set-Cookie', `phone=${key}; Path=/api; Max-Age=31536000; HttpOnly; SameSite=Strict`)
  return [key, placeOf(request)]
}

export const signIn: Area = ({ api, store, bus }) => {
  const accounts = store.open(ACCOUNTS)
  const links = store.open(WECHAT_LINKS)
  const pushClients = store.open(PUSH_CLIENTS)
  const sessions = sessionsOf(store)
  const smsCodes = smsCodesOf(store)
  const sentCodes = triesOf(store, SENT_CODES, MOST_CODES)

  api.post(AUTH.SEND_SMS, open, (request) => {
    const { input } = request
    const place = placeOf(request)
    const scene = input.number('scene') ?? SMS_SCENE.SIGN_IN
    if (!(Object.values(SMS_SCENE) as number[]).includes(scene)) refuse(400, '参数 scene 不正确')
    if (sentCodes.areUsedUp(place)) refuse(NOT_POSSIBLE, '验证码发送过于频繁，请明天再试')
    smsCodes.send(input.text('mobile'), scene)
    sentCodes.count(place)
    return ok(true)
  })

  api.post(AUTH.PHONE_LOGIN, open, (request, reply) => {
    const { input } = request
    const mobile = input.text('mobile')
    smsCodes.use(namesOf(request, reply), mobile, SMS_SCENE.SIGN_IN, input.text('code'))
    const account = accounts.where('mobile', mobile)[0] ?? addAccount(accounts, mobile)
    return ok(sessions.start(account.id))
  })

  api.post(AUTH.SOCIAL_LOGIN_FOR_BIND, open, ({ input }) => {
    const openid = openIdOf(input.text('code'))
    const link = links.get(openid)
    return ok(link ? { ...sessions.start(link.userId), openid } : { openid })
  })

  // The WeChat account is the one that the code names; an open id sent along could be anybody's.
  api.post(AUTH.SOCIAL_LOGIN_AND_BIND, ({ input, user }) => {
    if (input.text('userId') !== String(user.id)) refuse(NOT_POSSIBLE, '登录信息与绑定的账号不一致')
    const openid = openIdOf(input.text('code'))
    const link = links.get(openid)
    if (link && link.userId !== user.id) refuse(NOT_POSSIBLE, '该微信已绑定其他账号')
    if (!link) links.add({ id: openid, userId: user.id })
    return ok(true)
  })

  api.post(AUTH.REFRESH_TOKEN, open, ({ input }) => ok(sessions.refresh(input.text('refreshToken'))))

  api.put(AUTH.UPDATE_MOBILE, (request, reply) => {
    const { input, user } = request
    const phone = namesOf(request, reply)
    const mobile = input.text('mobile')
    if (mobile === user.mobile) refuse(NOT_POSSIBLE, '新手机号不能与原手机号相同')
    // Both are looked at before one is used up, and before anybody learns whether a number is registered.
    smsCodes.check(phone, user.mobile, SMS_SCENE.CHANGE_NUMBER, input.text('oldCode'))
    smsCodes.check(phone, mobile, SMS_SCENE.CHANGE_NUMBER, input.text('code'))
    if (accounts.where('mobile', mobile).length) refuse(NOT_POSSIBLE, '该手机号已被其他账号使用')
    smsCodes.use(phone, mobile, SMS_SCENE.CHANGE_NUMBER, input.text('code'))
    // Whoever gets the old number next has phones of their own.
    smsCodes.forget(user.mobile)
    accounts.update(user.id, { mobile })
    // Whoever else is in the account is out, and hears nothing more of it. This phone signs itself out.
    sessions.endOthers(tokenOf(request))
    for (const table of [links, pushClients]) for (const { id } of table.where('userId', user.id)) table.remove(id)
    return ok(true)
  })

  api.post(AUTH.LOGOUT, open, (request) => {
    sessions.end(tokenOf(request))
    return ok(true)
  })

  bus.on('account-deleted', (userId) => smsCodes.forget(accounts.get(userId)!.mobile))
}
