import { isPlant, type CompanionKind } from './kinds'
import { FOODS } from './texts/care/foods'

interface Food {
  pattern: RegExp
  adviceList: { kinds: string[]; isPoison: boolean; text: string }[]
}

const foods = FOODS.split('## ')
  .slice(1)
  .map((section): Food => {
    const [pattern, ...lines] = section.trim().split('\n')
    return {
      pattern: new RegExp(pattern!, 'i'),
      adviceList: lines.map((line) => {
        const [kinds, text] = line.split(': ')
        return { kinds: kinds!.replace('!', '').split(' '), isPoison: kinds!.endsWith('!'), text: text! }
      }),
    }
  })

const findFoodAdviceEntry = (kind: CompanionKind, text: string) =>
  foods
    .find(({ pattern }) => pattern.test(text))
    ?.adviceList.find(({ kinds }) => kinds.includes(kind) || kinds.includes('*'))

/**
 * Returns what a food or poison in the message does to this kind of companion. Undefined if none is mentioned or it is
 * harmless.
 */
export function findPoisonEffect(kind: CompanionKind, text: string): string | undefined {
  const entry = findFoodAdviceEntry(kind, text)
  return entry?.isPoison ? entry.text : undefined
}

/** Returns whether this kind of companion may eat the food in the message. Undefined if no known food is mentioned. */
export function getFoodAdvice(kind: CompanionKind, text: string): string | undefined {
  if (isPlant(kind))
    return /[吃啃咬]你/.test(text)
      ? '毒性：{poison}'
      : '我不吃这些，倒进盆里会招虫子。要加餐的话，生长季一个月一次薄肥就够。'
  const entry = findFoodAdviceEntry(kind, text)
  if (!entry?.isPoison) return entry?.text
  return `不能吃。${entry.text}\n已经吃下去了，现在就联系动物医院，说清楚吃了多少、多久以前，别等出现症状。`
}

export const mentionsFood = (kind: CompanionKind, text: string) => !isPlant(kind) && !!findFoodAdviceEntry(kind, text)
