import { randomInt } from 'node:crypto'
import { NOT_POSSIBLE, refuse } from './area'
import { defineTable, type Store } from './store'
import { defineTries, triesOf } from './tries'

const PAUSE = 60_000
const LIFETIME = 5 * 60_000
const TRIES = 5
const DAY = 24 * 60 * 60_000

/** The newest code of a mobile number for one purpose. It goes when it has served. */
interface SmsCode {
  id: string
  mobile: string
  code: string
  sentAt: number
  wrongTries: number
}

export const SMS_CODES = defineTable<SmsCode>('smsCodes')
/** By mobile number, whatever codes were sent meanwhile. */
const WRONG_CODES = defineTries('wrongSmsCodes')

export function smsCodesOf(store: Store) {
  const codes = store.open(SMS_CODES)
  const wrongCodes = triesOf(store, WRONG_CODES)
  const idOf = (mobile: string, scene: number) => `${mobile} ${scene}`

  function forgetOld() {
    const limit = Date.now() - DAY
    for (const { id } of codes.filter((one) => one.sentAt < limit)) codes.remove(id)
  }

  return {
    send(mobile: string, scene: number) {
      // Eleven digits in mainland China, else with the country's code.
      if (!/^(1[3-9]\d{9}|\+\d{6,15})$/.test(mobile)) refuse(NOT_POSSIBLE, '手机号格式不正确')
      const id = idOf(mobile, scene)
      const last = codes.get(id)
      if (last && Date.now() - last.sentAt < PAUSE) refuse(NOT_POSSIBLE, '验证码发送过于频繁，请稍后再试')
      forgetOld()
      const { code } = codes.add({
        id,
        mobile,
        code: String(randomInt(10_000)).padStart(4, '0'),
        sentAt: Date.now(),
        wrongTries: 0,
      })
      console.log(`SMS ${mobile} ${code}`)
    },

    /** Returns when the code is right. */
    check(mobile: string, scene: number, code: string) {
      const sent = codes.get(idOf(mobile, scene))
      if (!sent || Date.now() - sent.sentAt > LIFETIME) refuse(NOT_POSSIBLE, '验证码已失效，请重新获取')
      if (wrongCodes.areUsedUp(mobile)) refuse(NOT_POSSIBLE, '验证码错误次数过多，请明天再试')
      if (sent.wrongTries >= TRIES) refuse(NOT_POSSIBLE, '验证码错误次数过多，请重新获取')
      if (sent.code !== code) {
        codes.update(sent.id, { wrongTries: sent.wrongTries + 1 })
        wrongCodes.count(mobile)
        refuse(NOT_POSSIBLE, '验证码不正确')
      }
    },

    /** The same; the code cannot be used again. */
    use(mobile: string, scene: number, code: string) {
      this.check(mobile, scene, code)
      codes.remove(idOf(mobile, scene))
      wrongCodes.forget(mobile)
    },
  }
}
