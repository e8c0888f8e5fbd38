import { isPlant, type Kind } from './kinds'
import { FOODS } from './texts/care/foods'

interface Food {
  names: RegExp
  answers: { kinds: string[]; isPoison: boolean; text: string }[]
}

const foods = FOODS.split('## ')
  .slice(1)
  .map((section): Food => {
    const [names, ...lines] = section.trim().split('\n')
    return {
      names: new RegExp(names!, 'i'),
      answers: lines.map((line) => {
        const [kinds, text] = line.split(': ')
        return { kinds: kinds!.replace('!', '').split(' '), isPoison: kinds!.endsWith('!'), text: text! }
      }),
    }
  })

const answerFor = (kind: Kind, text: string) =>
  foods.find(({ names }) => names.test(text))?.answers.find(({ kinds }) => kinds.includes(kind) || kinds.includes('*'))

/** What a poison does that a message names; undefined when none is known. */
export function harmOf(kind: Kind, text: string): string | undefined {
  const answer = answerFor(kind, text)
  return answer?.isPoison ? answer.text : undefined
}

/** Whether something may be eaten; undefined when nobody knows what is meant. */
export function foodAdvice(kind: Kind, text: string): string | undefined {
  if (isPlant(kind))
    return /[吃啃咬]你/.test(text)
      ? '毒性：{poison}'
      : '我不吃这些，倒进盆里会招虫子。要加餐的话，生长季一个月一次薄肥就够。'
  const answer = answerFor(kind, text)
  if (!answer?.isPoison) return answer?.text
  return `不能吃。${answer.text}\n已经吃下去了，现在就联系动物医院，说清楚吃了多少、多久以前，别等出现症状。`
}

export const isFood = (kind: Kind, text: string) => !isPlant(kind) && !!answerFor(kind, text)
