/** Whom to call in China: police, fire brigade, ambulance, traffic police, who listens, and who knows swindlers. */
const HELPLINES = ['110', '119', '120', '122', '12338', '12355', '12356', '96110']

/** "打120", "拨打心理援助热线12356" */
const CALL_BEFORE_NUMBER = /[打拨](?:心理援助)?(?:热线|电话)?[:：\s]*$/
/** "打110和120" */
const AND_BETWEEN_NUMBERS = /^(?:、|和|或者?)$/
/** "打120分" */
const UNIT_AFTER_NUMBER = /^(?:\.$|\s*[%元块分折次个针字])/

/** A text in pieces, of which some are numbers to call. No price, date or count is one, though it may look the same. */
export function splitAtHelplines(text: string): { text: string; isPhone: boolean }[] {
  let isAfterCall = false
  return text.split(/(\d+)/).map((piece, index, pieces) => {
    const isNumber = index % 2 === 1
    if (isNumber) isAfterCall &&= HELPLINES.includes(piece) && !UNIT_AFTER_NUMBER.test(pieces[index + 1]!)
    else isAfterCall = CALL_BEFORE_NUMBER.test(piece) || (isAfterCall && AND_BETWEEN_NUMBERS.test(piece))
    return { text: piece, isPhone: isNumber && isAfterCall }
  })
}
