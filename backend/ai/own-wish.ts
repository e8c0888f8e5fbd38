import type { VarietyRecord } from '../../app/data/pets/pet'
import { CALLED, kindOf } from '../chat/companions/kinds'
import { varietiesOf } from '../pets/categories'

/** A refusal may be followed by a list: "不要猫、狗和兔子". */
const LIST = '[猫狗犬兔子仓鼠鸟鹦鹉鱼虾螺乌龟壁虎蜥蜴守宫老大小咪和跟与或及、]*'
const REFUSAL = '(?<![不要想])(?:不(?:要|想|敢|能|让|喜欢)|别|怕|讨厌|除了)'
const BEFORE = new RegExp(`${REFUSAL}[养要]?${LIST}$`)
const BEHIND = new RegExp(`^${LIST}毛?都?(?:过敏|除外)`)
/** "不要太吵的狗" says nothing against dogs, but it isn't a longing either. "不要太吵，想养狗" is one. */
const isLonging = (before: string) =>
  !new RegExp(REFUSAL).test(before.split(/[，。；！？,.;!?\s]|(?<!不)[想要]/).at(-1)!)

const callOf = ({ id, catatoryId }: VarietyRecord) => CALLED[kindOf({ varietyId: id, catatoryId })]

const namesOf = ({ name, alias }: VarietyRecord) => [name, ...(alias?.split('、') ?? [])]

/** What somebody's own words say for or against a breed. */
export function readWish(text: string, breed: VarietyRecord) {
  // "布偶" is enough for 布偶猫, and "田园犬" for 中华田园犬.
  const short = [breed.name.slice(-3), breed.name.replace(callOf(breed), '')].filter((name) => name.length > 1)
  const own = [...namesOf(breed), ...short]
  const others = varietiesOf(breed.catatoryId)
    .flatMap(namesOf)
    .filter((name) => !own.includes(name))
  const names = [...own, ...others].sort((a, b) => b.length - a.length)
  const mentions = [...text.matchAll(new RegExp([...names, callOf(breed).source].join('|'), 'g'))].map(
    ({ 0: word, index }) => {
      const before = text.slice(0, index)
      const isRefused = BEFORE.test(before) || BEHIND.test(text.slice(index + word.length))
      return { word, isRefused, isLongedFor: !isRefused && isLonging(before), isIt: !others.includes(word) }
    },
  )
  return {
    refused: mentions.find(({ isRefused, isIt }) => isRefused && isIt)?.word,
    longedFor: mentions.find(({ isLongedFor, isIt }) => isLongedFor && isIt)?.word,
    /** They want another one of its kind. */
    isAkin: mentions.some(({ isLongedFor }) => isLongedFor),
  }
}
