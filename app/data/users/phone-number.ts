import { log } from '../../shell/log'

export interface Country {
  name: string
  code: string
  /** Digits. */
  maxLength: number
}

export const countryList: Country[] = [
  { name: '中国大陆', code: '+86', maxLength: 11 },
  { name: '中国香港', code: '+852', maxLength: 8 },
  { name: '中国澳门', code: '+853', maxLength: 8 },
  { name: '中国台湾', code: '+886', maxLength: 10 },
]
export const MAINLAND = countryList[0]

/** Those of virtual operators (162, 165, 167, 170, 171) are not accepted. */
const PREFIXES = new Set(
  `130 131 132 133 134 135 136 137 138 139 145 146 147 148 149 150 151 152 153 155 156 157 158 159 166 172 173 174 175
   176 177 178 180 181 182 183 184 185 186 187 188 189 190 191 192 193 195 196 197 198 199`.split(/\s+/),
)

export function validateChinesePhone(text: unknown): boolean {
  const phone = typeof text === 'string' ? text.trim() : ''
  if (!/^1\d{10}$/.test(phone)) return false
  const prefix = phone.slice(0, 3)
  if (!PREFIXES.has(prefix)) log('warn', 'data/phone-number', `不支持的号段: ${prefix}`)
  return PREFIXES.has(prefix)
}

/** What to tell the user about a number that cannot be right; empty when it can. */
export function phoneProblem(phone: string, { code }: Country): string {
  if (code === MAINLAND.code) return validateChinesePhone(phone) ? '' : '请输入正确的11位手机号'
  return phone.trim().length >= 8 ? '' : '请输入正确的手机号'
}

/** The number as the backend wants it. */
export const mobileOf = (phone: string, { code }: Country): string =>
  (code === MAINLAND.code ? '' : code) + phone.trim()

/** Digits alone, also of a number that was pasted or filled in with spaces and its country's code. */
export function digitsOf(typed: string, { code, maxLength }: Country): string {
  const digits = typed.replace(code, '').replace(/\D/g, '')
  // "0086 138…" and "86138…": only a whole number tells that what stands before it is no part of it.
  const isWhole = new RegExp(`^(00)?${code.slice(1)}(?=\\d{${maxLength}}$)`)
  return digits.replace(isWhole, '').slice(0, maxLength)
}

/** Any mobile number of mainland China, for whoever is to be called or found by it. */
export const isMobile = (phone: string): boolean => /^1[3-9]\d{9}$/.test(phone)

/** What to search for: a mobile number is found however it was written where it comes from. */
export function searchedFor(text: string): string {
  const digits = digitsOf(text, MAINLAND)
  return /^[+\d\s-]+$/.test(text) && isMobile(digits) ? digits : text
}

/** "138****0001" */
export const maskPhone = (phone: string): string =>
  phone.length === 11 ? `${phone.slice(0, 3)}****${phone.slice(7)}` : phone
