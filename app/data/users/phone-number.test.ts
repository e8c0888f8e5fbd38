import { expect, test } from 'vitest'
import {
  countryList,
  cleanPhoneNumber,
  isMainlandMobile,
  maskPhone,
  addCountryCode,
  getPhoneErrorMessage,
  cleanSearchKeyword,
} from './phone-number'

const [MAINLAND, HONG_KONG, MACAO, TAIWAN] = countryList

test.each([
  [MAINLAND, '13800000001', '13800000001'],
  [MAINLAND, '16600000001', '16600000001'],
  [MAINLAND, '19200000001', '19200000001'],
  [MAINLAND, '+86 138-0000-0001', '13800000001'],
  [MAINLAND, '0086 138 0000 0001', '13800000001'],
  [MAINLAND, '8613800000001', '13800000001'],
  [MAINLAND, '17000000001', null],
  [MAINLAND, '19400000001', null],
  [MAINLAND, '14000000001', null],
  [MAINLAND, '23800000001', null],
  [MAINLAND, '1380000000', null],
  [HONG_KONG, '6123456', null],
  [HONG_KONG, '61234567', '+85261234567'],
  [MACAO, '612345678', '+85361234567'],
  [TAIWAN, '0912345678', '+8860912345678'],
])('with the country $name, the entered number %s is sent as %s', (country, enteredNumber, sent) => {
  const phone = cleanPhoneNumber(enteredNumber, country)
  expect(getPhoneErrorMessage(phone, country) ? null : addCountryCode(phone, country)).toBe(sent)
})

test.each([
  ['13800000001', true, '138****0001'],
  ['17000000001', true, '170****0001'],
  ['12800000001', false, '128****0001'],
  ['+85261234567', false, '+85261234567'],
])('whether %s is a mobile number: %s; it is shown as %s', (phone, isValid, shown) => {
  expect([isMainlandMobile(phone), maskPhone(phone)]).toEqual([isValid, shown])
})

test.each([
  ['+86 138-0000 0001', '13800000001'],
  ['138 0000', '138 0000'],
  ['猫 13800000001', '猫 13800000001'],
])('a search for "%s" uses the keyword "%s"', (text, word) => expect(cleanSearchKeyword(text)).toBe(word))
