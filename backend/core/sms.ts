import { randomInt } from 'node:crypto'
import { NOT_POSSIBLE, refuse } from './routes'
import { defineTable, type Store } from './store'
import { defineDailyLimit, createDailyLimit } from './daily-limit'

/** How long to wait before another code can be sent to the same number. */
const MIN_INTERVAL_MS = 60_000
/** How long a code is valid. */
const LIFETIME_MS = 5 * 60_000
/** How many wrong codes one phone may enter until it must request a code again. */
const MAX_TRIES_PER_CODE = 5
/** How many wrong codes all unknown phones together may enter for one mobile number in a day. */
const MAX_TRIES_PER_NUMBER = 100

/** The newest code for a mobile number and one purpose, such as signing in. It is removed once it was used. */
interface SmsCode {
  id: string
  mobile: string
  code: string
  sentAt: number
  /** How often each phone has entered a wrong code. */
  wrongTries: Record<string, number>
}

export const SMS_CODES = defineTable<SmsCode>('smsCodes', undefined, {
  maxRecords: 100_000,
  upgradeSavedRecord: (sent) => ({ ...sent, wrongTries: Object(sent.wrongTries) }),
})

/**
 * Counts the wrong codes of a day by mobile number and phone. If they were counted by number alone, anybody could lock
 * out its owner.
 */
const TRIES_BY_PHONE = defineDailyLimit('wrongSmsCodes')
/**
 * Counts the wrong codes of a day by mobile number, to stop somebody who guesses from many IP addresses. This limit
 * doesn't apply to phones that have already signed in with the number.
 */
const TRIES_BY_NUMBER = defineDailyLimit('strangersSmsCodes')
/** Phones that have entered a correct code for a mobile number, by cookie and by IP address. */
const KNOWN_PHONES = defineTable<{ id: string; mobile: string }>('knownPhones', undefined, { maxRecords: 100_000 })

/** Creates and checks SMS codes. `phoneIds` are the two ids of a phone: the key in its cookie and its IP address. */
export function createSmsCodes(store: Store) {
  const codes = store.open(SMS_CODES)
  const knownPhones = store.open(KNOWN_PHONES)
  const triesByPhone = createDailyLimit(store, TRIES_BY_PHONE)
  const triesByNumber = createDailyLimit(store, TRIES_BY_NUMBER, MAX_TRIES_PER_NUMBER)
  const buildCodeId = (mobile: string, scene: number) => `${mobile} ${scene}`
  /**
   * Whether a code was sent longer ago than `ageMs`. Also true if it was sent in the future, because then the clock was
   * wrong.
   */
  const isOlderThan = (ageMs: number, { sentAt }: SmsCode) => Math.abs(Date.now() - sentAt) > ageMs
  const isExpired = (sent: SmsCode) => isOlderThan(LIFETIME_MS, sent)

  return {
    /** Sends a code to a mobile number. `scene` is one of `SMS_SCENE`. Codes are only printed, not really sent. */
    sendCode(mobile: string, scene: number) {
      // Numbers in mainland China have eleven digits. All others begin with the country code.
      if (!/^(1[3-9]\d{9}|\+\d{6,15})$/.test(mobile)) refuse(NOT_POSSIBLE, '手机号格式不正确')
      const id = buildCodeId(mobile, scene)
      const last = codes.get(id)
      if (last && !isOlderThan(MIN_INTERVAL_MS, last)) refuse(NOT_POSSIBLE, '验证码发送过于频繁，请稍后再试')
      // Sends a valid code again instead of a new one. Otherwise anybody could make the code invalid while its owner is
      // typing it.
      const code = last && !isExpired(last) ? last.code : String(randomInt(10_000)).padStart(4, '0')
      codes.removeOldest(isExpired)
      // The wrong tries start again at 0, so that users who have mistyped the code can go on. The limits for a day stop
      // somebody who guesses.
      codes.add({ id, mobile, code, sentAt: Date.now(), wrongTries: {} })
      console.log(`SMS ${mobile} ${code}`)
    },

    /** Refuses a wrong or expired code. */
    checkCode(phoneIds: string[], mobile: string, scene: number, code: string) {
      const knownPhoneIds = phoneIds.map((name) => `${mobile} ${name}`)
      const knownPhoneId = knownPhoneIds.find((name) => knownPhones.get(name))
      const phone = knownPhoneId ?? knownPhoneIds.at(-1)!
      const sent = codes.get(buildCodeId(mobile, scene))
      if (!sent || isExpired(sent)) refuse(NOT_POSSIBLE, '验证码已失效，请重新获取')
      if (triesByPhone.isLimitReached(phone) || (!knownPhoneId && triesByNumber.isLimitReached(mobile)))
        refuse(NOT_POSSIBLE, '验证码错误次数过多，请明天再试')
      const { [phone]: wrongTries = 0 } = sent.wrongTries
      if (wrongTries >= MAX_TRIES_PER_CODE) refuse(NOT_POSSIBLE, '验证码错误次数过多，请重新获取')
      if (sent.code !== code) {
        codes.update(sent.id, { wrongTries: { ...sent.wrongTries, [phone]: wrongTries + 1 } })
        triesByPhone.addToCount(phone)
        if (!knownPhoneId) triesByNumber.addToCount(mobile)
        refuse(NOT_POSSIBLE, '验证码不正确')
      }
    },

    /** Refuses a wrong or expired code, and removes a correct one, so that it can't be used again. */
    useCode(phoneIds: string[], mobile: string, scene: number, code: string) {
      this.checkCode(phoneIds, mobile, scene, code)
      codes.remove(buildCodeId(mobile, scene))
      for (const id of phoneIds.map((name) => `${mobile} ${name}`)) {
        triesByPhone.resetCount(id)
        knownPhones.add({ id, mobile })
      }
    },

    /** Removes the codes and known phones of a mobile number whose owner has changed it or deleted the account. */
    forgetNumber(mobile: string) {
      for (const table of [codes, knownPhones]) for (const { id } of table.where('mobile', mobile)) table.remove(id)
    },
  }
}
