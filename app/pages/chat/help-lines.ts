/**
 * Phone numbers in China: police, fire brigade, ambulance, traffic police, help for women, help for young people,
 * psychological help and help against fraud.
 */
const HELPLINES = ['110', '119', '120', '122', '12338', '12355', '12356', '96110']

/** Text before a number that tells the user to call it, such as "打120" or "拨打心理援助热线12356". */
const CALL_BEFORE_NUMBER = /[打拨](?:心理援助)?(?:热线|电话)?[:：\s]*$/
/** Text between two numbers that can both be called, such as "打110和120". */
const AND_BETWEEN_NUMBERS = /^(?:、|和|或者?)$/
/** Text after a number that is an amount and no phone number, such as "打120分". */
const UNIT_AFTER_NUMBER = /^(?:\.$|\s*[%元块分折次个针字])/

/**
 * Splits a text into parts and marks the helplines that the user can call. Prices, dates and amounts are not marked,
 * even if they contain the same digits.
 */
export function splitAtHelplines(text: string): { text: string; isPhone: boolean }[] {
  let isAfterCall = false
  return text.split(/(\d+)/).map((part, index, parts) => {
    const isNumber = index % 2 === 1
    if (isNumber) isAfterCall &&= HELPLINES.includes(part) && !UNIT_AFTER_NUMBER.test(parts[index + 1]!)
    else isAfterCall = CALL_BEFORE_NUMBER.test(part) || (isAfterCall && AND_BETWEEN_NUMBERS.test(part))
    return { text: part, isPhone: isNumber && isAfterCall }
  })
}
