import { randomInt } from 'node:crypto'
import { NOT_POSSIBLE, refuse } from './area'
import { defineTable, type Store } from './store'
import { defineTries, triesOf } from './tries'

const PAUSE = 60_000
const LIFETIME = 5 * 60_000
/** Wrong guesses of one phone for one code. */
const TRIES = 5
/** Wrong guesses of all strange phones together, in a day. */
const STRANGERS_TRIES = 100

/** The newest code of a mobile number for one purpose. It goes when it has served. */
interface SmsCode {
  id: string
  mobile: string
  code: string
  sentAt: number
  /** By the phone that made them. */
  wrongTries: Record<string, number>
}

export const SMS_CODES = defineTable<SmsCode>('smsCodes', undefined, {
  keep: 100_000,
  upgrade: (sent) => ({ ...sent, wrongTries: Object(sent.wrongTries) }),
})

/**
 * Wrong codes, whatever was sent meanwhile: by mobile number and the address of the phone, so that nobody uses up
 * what the owner of the number may try. Somebody with many addresses is stopped by the count for the number, which
 * does not concern phones that have given a right code for it before, wherever they are now.
 */
const WRONG_CODES = defineTries('wrongSmsCodes')
const STRANGERS_CODES = defineTries('strangersSmsCodes')
const KNOWN_PHONES = defineTable<{ id: string; mobile: string }>('knownPhones', undefined, { keep: 100_000 })

/** `from` has the names of the phone that calls: the key that it keeps, and its address. */
export function smsCodesOf(store: Store) {
  const codes = store.open(SMS_CODES)
  const knownPhones = store.open(KNOWN_PHONES)
  const wrongCodes = triesOf(store, WRONG_CODES)
  const strangersCodes = triesOf(store, STRANGERS_CODES, STRANGERS_TRIES)
  const idOf = (mobile: string, scene: number) => `${mobile} ${scene}`
  /** A time that is still to come is of a clock that was wrong. */
  const isOlderThan = (age: number, { sentAt }: SmsCode) => Math.abs(Date.now() - sentAt) > age
  const isOver = (sent: SmsCode) => isOlderThan(LIFETIME, sent)

  return {
    send(mobile: string, scene: number) {
      // Eleven digits in mainland China, else with the country's code.
      if (!/^(1[3-9]\d{9}|\+\d{6,15})$/.test(mobile)) refuse(NOT_POSSIBLE, '手机号格式不正确')
      const id = idOf(mobile, scene)
      const last = codes.get(id)
      if (last && !isOlderThan(PAUSE, last)) refuse(NOT_POSSIBLE, '验证码发送过于频繁，请稍后再试')
      // While a code is good it is sent again: nobody can make the one that somebody is typing worthless.
      const code = last && !isOver(last) ? last.code : String(randomInt(10_000)).padStart(4, '0')
      codes.removeOldest(isOver)
      codes.add({ id, mobile, code, sentAt: Date.now(), wrongTries: {} })
      console.log(`SMS ${mobile} ${code}`)
    },

    /** Refuses a wrong code. */
    check(from: string[], mobile: string, scene: number, code: string) {
      const names = from.map((name) => `${mobile} ${name}`)
      const known = names.find((name) => knownPhones.get(name))
      const phone = known ?? names.at(-1)!
      const sent = codes.get(idOf(mobile, scene))
      if (!sent || isOver(sent)) refuse(NOT_POSSIBLE, '验证码已失效，请重新获取')
      if (wrongCodes.areUsedUp(phone) || (!known && strangersCodes.areUsedUp(mobile)))
        refuse(NOT_POSSIBLE, '验证码错误次数过多，请明天再试')
      const { [phone]: wrongTries = 0 } = sent.wrongTries
      if (wrongTries >= TRIES) refuse(NOT_POSSIBLE, '验证码错误次数过多，请重新获取')
      if (sent.code !== code) {
        codes.update(sent.id, { wrongTries: { ...sent.wrongTries, [phone]: wrongTries + 1 } })
        wrongCodes.count(phone)
        if (!known) strangersCodes.count(mobile)
        refuse(NOT_POSSIBLE, '验证码不正确')
      }
    },

    /** Refuses a wrong code, and uses up the right one. */
    use(from: string[], mobile: string, scene: number, code: string) {
      this.check(from, mobile, scene, code)
      codes.remove(idOf(mobile, scene))
      for (const id of from.map((name) => `${mobile} ${name}`)) {
        wrongCodes.forget(id)
        knownPhones.add({ id, mobile })
      }
    },

    /** Its owner has another one now, or leaves for good. */
    forget(mobile: string) {
      for (const table of [codes, knownPhones]) for (const { id } of table.where('mobile', mobile)) table.remove(id)
    },
  }
}
