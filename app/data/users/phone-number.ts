import { log } from '../../shell/log'

export interface Country {
  name: string
  code: string
  /** Maximum number of digits, without the country code. */
  maxLength: number
}

export const countryList: Country[] = [
  { name: '中国大陆', code: '+86', maxLength: 11 },
  { name: '中国香港', code: '+852', maxLength: 8 },
  { name: '中国澳门', code: '+853', maxLength: 8 },
  { name: '中国台湾', code: '+886', maxLength: 10 },
]
export const MAINLAND = countryList[0]

/**
 * The first three digits of all accepted mobile numbers. Numbers of virtual operators (162, 165, 167, 170, 171) are not
 * accepted.
 */
const PREFIXES = new Set(
  `130 131 132 133 134 135 136 137 138 139 145 146 147 148 149 150 151 152 153 155 156 157 158 159 166 172 173 174 175
   176 177 178 180 181 182 183 184 185 186 187 188 189 190 191 192 193 195 196 197 198 199`.split(/\s+/),
)

/** Whether a text is a mobile number of mainland China that begins with one of the accepted `PREFIXES`. */
export function validateChinesePhone(text: unknown): boolean {
  const phone = typeof text === 'string' ? text.trim() : ''
  if (!/^1\d{10}$/.test(phone)) return false
  const prefix = phone.slice(0, 3)
  if (!PREFIXES.has(prefix)) log('warn', 'data/phone-number', `不支持的号段: ${prefix}`)
  return PREFIXES.has(prefix)
}

/** Returns an error message for an invalid phone number, or an empty text for a valid one. */
export function getPhoneErrorMessage(phone: string, { code }: Country): string {
  if (code === MAINLAND.code) return validateChinesePhone(phone) ? '' : '请输入正确的11位手机号'
  return phone.trim().length >= 8 ? '' : '请输入正确的手机号'
}

/**
 * Returns a phone number in the form that the backend expects. Numbers outside mainland China start with the country
 * code.
 */
export const addCountryCode = (phone: string, { code }: Country): string =>
  (code === MAINLAND.code ? '' : code) + phone.trim()

/**
 * Returns the digits of an entered phone number, without the country code. The number may have been pasted or filled in
 * automatically, and may contain spaces.
 */
export function cleanPhoneNumber(enteredNumber: string, { code, maxLength }: Country): string {
  const digits = enteredNumber.replace(code, '').replace(/\D/g, '')
  // A number such as "0086 138…" or "86138…" also starts with the country code. The code is only removed if a complete
  // number follows it, because a phone number may start with the same digits.
  const countryCodePattern = new RegExp(`^(00)?${code.slice(1)}(?=\\d{${maxLength}}$)`)
  return digits.replace(countryCodePattern, '').slice(0, maxLength)
}

/**
 * Whether a text is a mobile number of mainland China. Unlike `validateChinesePhone`, this accepts the numbers of all
 * operators.
 */
export const isMainlandMobile = (phone: string): boolean => /^1[3-9]\d{9}$/.test(phone)

/** Returns the keyword for a search. If the text is a mobile number, spaces and the country code are removed. */
export function cleanSearchKeyword(text: string): string {
  const digits = cleanPhoneNumber(text, MAINLAND)
  return /^[+\d\s-]+$/.test(text) && isMainlandMobile(digits) ? digits : text
}

/**
 * Hides the middle digits of a phone number, such as "138****0001". Numbers that don't have eleven digits are returned
 * unchanged.
 */
export const maskPhone = (phone: string): string =>
  phone.length === 11 ? `${phone.slice(0, 3)}****${phone.slice(7)}` : phone
