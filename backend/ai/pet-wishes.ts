import type { VarietyRecord } from '../../app/data/pets/pet'
import { KIND_PATTERNS, getCompanionKind } from '../chat/companions/kinds'
import { getBreedsOfCategory } from '../pets/categories'

/**
 * Matches a list of animals, as in "不要猫、狗和兔子" ("no cats, dogs and rabbits"). Such a refusal applies to all
 * animals in the list.
 */
const ANIMAL_LIST = '[猫狗犬兔子仓鼠鸟鹦鹉鱼虾螺乌龟壁虎蜥蜴守宫老大小咪和跟与或及、]*'
const REFUSAL = '(?<![不要想])(?:不(?:要|想|敢|能|让|喜欢)|别|怕|讨厌|除了)'
const REFUSAL_BEFORE = new RegExp(`${REFUSAL}[养要]?${ANIMAL_LIST}$`)
const REFUSAL_AFTER = new RegExp(`^${ANIMAL_LIST}毛?都?(?:过敏|除外)`)
/**
 * Whether the user wants the animal whose name follows the text. The words directly before the name must contain no
 * refusal: "不要太吵，想养狗" ("not too loud, I want a dog") is a wish for a dog, "不要太吵的狗" ("no loud dog") is
 * not.
 */
const isWishBeforeAnimal = (textBefore: string) =>
  !new RegExp(REFUSAL).test(textBefore.split(/[，。；！？,.;!?\s]|(?<!不)[想要]/).at(-1)!)

const getCategoryPattern = ({ id, catatoryId }: VarietyRecord) =>
  KIND_PATTERNS[getCompanionKind({ varietyId: id, catatoryId })]

const getBreedNames = ({ name, alias }: VarietyRecord) => [name, ...(alias?.split('、') ?? [])]

/** Finds out whether a user wants or refuses a breed, from a text that they have written. */
export function findWishes(text: string, breed: VarietyRecord) {
  // Users often shorten the name of a breed, for example "布偶" for 布偶猫 and "田园犬" for 中华田园犬.
  const shortNames = [breed.name.slice(-3), breed.name.replace(getCategoryPattern(breed), '')].filter(
    (name) => name.length > 1,
  )
  const ownNames = [...getBreedNames(breed), ...shortNames]
  const otherNames = getBreedsOfCategory(breed.catatoryId)
    .flatMap(getBreedNames)
    .filter((name) => !ownNames.includes(name))
  const names = [...ownNames, ...otherNames].sort((a, b) => b.length - a.length)
  const mentions = [...text.matchAll(new RegExp([...names, getCategoryPattern(breed).source].join('|'), 'g'))].map(
    ({ 0: word, index }) => {
      const textBefore = text.slice(0, index)
      const isRefused = REFUSAL_BEFORE.test(textBefore) || REFUSAL_AFTER.test(text.slice(index + word.length))
      return {
        word,
        isRefused,
        isWished: !isRefused && isWishBeforeAnimal(textBefore),
        isThisBreed: !otherNames.includes(word),
      }
    },
  )
  return {
    refusedWord: mentions.find(({ isRefused, isThisBreed }) => isRefused && isThisBreed)?.word,
    wishedWord: mentions.find(({ isWished, isThisBreed }) => isWished && isThisBreed)?.word,
    /** True if the user wants an animal of this category, even if it is another breed. */
    isCategoryWished: mentions.some(({ isWished }) => isWished),
  }
}
