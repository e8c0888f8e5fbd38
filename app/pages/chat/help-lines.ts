/** Whom to call in China: police, fire brigade, ambulance, traffic police, who listens, and who knows swindlers. */
const HELP_LINES = ['110', '119', '120', '122', '12338', '12355', '12356', '96110']

/** "打120", "拨打心理援助热线12356" */
const CALL = /[打拨](?:心理援助)?(?:热线|电话)?[:：\s]*$/
/** "打110和120" */
const AND = /^(?:、|和|或者?)$/
/** "打120分" */
const UNIT = /^(?:\.$|\s*[%元块分折次个针字])/

/** A text in pieces, of which some are numbers to call. No price, date or count is one, though it may look the same. */
export function findHelpLines(text: string): { text: string; isPhone: boolean }[] {
  let isCall = false
  return text.split(/(\d+)/).map((piece, place, pieces) => {
    const isNumber = place % 2 === 1
    if (isNumber) isCall &&= HELP_LINES.includes(piece) && !UNIT.test(pieces[place + 1]!)
    else isCall = CALL.test(piece) || (isCall && AND.test(piece))
    return { text: piece, isPhone: isNumber && isCall }
  })
}
