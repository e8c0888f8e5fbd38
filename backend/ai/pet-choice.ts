import type { AnswersByQuestion, PetAdvice } from '../../app/data/ai/survey'
import { findBreedByName } from '../pets/categories'
import { GUIDES, waitForGuides } from '../pets/guides'
import type { Guide } from '../pets/guides/guide'
import { findWishes } from './pet-wishes'
import { createTextQuestion, createChoiceQuestion, type Questionnaire } from './questionnaire'

/** The choices of the first four questions have values from 1 to 4. The needs of an animal have the same scale. */
const housing = createChoiceQuestion(101, 'Radio', '你现在住在什么样的地方？', {
  合租的一个房间: 1,
  自己的小公寓: 2,
  宽敞的楼房: 3,
  带院子的房子: 4,
})
const time = createChoiceQuestion(102, 'Radio', '平常的一天，你能留给它多少时间？', {
  十来分钟: 1,
  半小时左右: 2,
  一两个小时: 3,
  几乎整天在家: 4,
})
const money = createChoiceQuestion(103, 'Radio', '每个月愿意为它花多少钱？', {
  一百元以内: 1,
  一百到三百元: 2,
  三百到八百元: 3,
  只要它好就行: 4,
})
const experience = createChoiceQuestion(104, 'Radio', '你照顾过动物吗？', {
  这是第一次: 1,
  小时候养过: 2,
  养过好几年: 3,
  家里一直有动物: 4,
})
const wishes = createChoiceQuestion(105, 'Checkbox', '你最期待它带来什么？可以选几个。', {
  抱在怀里的温暖: 'cuddle',
  一起出门跑跑: 'run',
  安安静静地看着它: 'watch',
  教它本领和它玩: 'play',
  省心好打理: 'easy',
})
const household = createChoiceQuestion(106, 'Checkbox', '家里还有谁？', {
  只有我自己: '',
  小朋友: 'kids',
  老人: 'elders',
  容易过敏的人: 'allergy',
  别的宠物: 'pets',
})
const dislike = createChoiceQuestion(107, 'Radio', '下面哪件事，你最受不了？', {
  到处是毛: 'hair',
  清早或半夜的声音: 'noise',
  喂它吃活虫: 'insects',
  都能接受: '',
})
const ownWords = createTextQuestion(108, '最后两件小事，空着也没关系。', '一直想养的动物', '想给它起的名字')

/**
 * The needs of an animal, each with the question that shows whether the user can meet it. An animal is excluded if its
 * need is higher than the answer by more than `tolerance`. `fitText` is for users who can meet the need, `lackText` for
 * others. The chosen answer replaces `$`.
 */
const RESOURCES = [
  { need: 'room', question: housing, tolerance: 1, fitText: '「$」住得下它', lackText: '它需要的地方比「$」大一些' },
  { need: 'time', question: time, tolerance: 0, fitText: '每天「$」照顾得过来', lackText: '每天「$」陪它还不够' },
  { need: 'money', question: money, tolerance: 0, fitText: '每月「$」养得起', lackText: '每月的花费会超过「$」' },
  {
    need: 'experience',
    question: experience,
    tolerance: 1,
    fitText: '「$」也养得好',
    lackText: '「$」的话，先多做些功课',
  },
] as const

/** Sentences about an animal that is a problem for the user or somebody at home. The chosen answer replaces `$`. */
const CONCERN_TEXTS: Record<string, string> = {
  kids: '它不适合有「$」的家',
  elders: '它力气大，「$」带它出门要当心',
  pets: '要和「$」分开住',
  allergy: '家里有「$」',
  hair: '它会掉毛，而你受不了「$」',
  noise: '它会出声，而你受不了「$」',
  insects: '它离不开活虫，而你受不了「$」',
}
/** Animals with one of these problems are never recommended. */
const EXCLUDING_CONCERNS = ['kids', 'allergy', 'hair', 'noise', 'insects']

const insertQuote = (text: string, quotedText: string) => text.replace('$', () => quotedText)
const joinQuotes = (texts: string[]) => texts.map((text) => `「${text}」`).join('')

const MAX_RECOMMENDATIONS = 5
const MAX_PET_NAME_LENGTH = 20
const MAX_WISH_LENGTH = 100
/** Recommends only two animals of one category first, because a user who dislikes one cat may dislike all of them. */
const MAX_PER_CATEGORY = 2

function findWishesFor({ name }: Guide, answers: AnswersByQuestion) {
  const [ownWish] = ownWords.getEnteredTexts(answers)
  return findWishes(ownWish!.slice(0, MAX_WISH_LENGTH), findBreedByName(name)!)
}

/** Compares an animal with the answers of a user. */
function compareAnimalWithAnswers(guide: Guide, answers: AnswersByQuestion) {
  const { needs, gives, bothers } = guide.choice!
  const wish = findWishesFor(guide, answers)
  const expectations = wishes.getChosenOptions(answers)
  const isWishFulfilled = ({ meaning }: { meaning: string }) => gives.some((benefit) => benefit === meaning)
  const resources = RESOURCES.flatMap(({ need, question, tolerance, fitText, lackText }) =>
    question.getChosenOptions(answers).map(({ text, meaning }) => {
      const surplus = meaning - needs[need]
      return {
        text,
        surplus,
        isBarrier: surplus < -tolerance,
        explanation: insertQuote(surplus < 0 ? lackText : fitText, text),
      }
    }),
  )
  const concerns = [...household.getChosenOptions(answers), ...dislike.getChosenOptions(answers)]
    .filter(({ meaning }) => bothers.some((concern) => concern === meaning))
    .map(({ text, meaning }) => ({
      text,
      isBarrier: EXCLUDING_CONCERNS.includes(meaning),
      explanation: insertQuote(CONCERN_TEXTS[meaning]!, text),
    }))
  const refusals = wish.refusedWord
    ? [{ text: `不要${wish.refusedWord}`, isBarrier: true, explanation: '你不想养' }]
    : []
  const objections = [...refusals, ...concerns, ...resources.filter(({ surplus }) => surplus < 0)]
  return {
    breed: findBreedByName(guide.name)!,
    about: guide.summary.split('。')[0],
    wish,
    sufficient: resources.filter(({ surplus }) => surplus >= 0).sort((a, b) => a.surplus - b.surplus),
    fulfilled: expectations.filter(isWishFulfilled).map(({ text }) => text),
    unfulfilled: expectations.filter((expectation) => !isWishFulfilled(expectation)).map(({ text }) => text),
    cautions: objections.filter(({ isBarrier }) => !isBarrier),
    /** Problems that make it impossible to recommend the animal. */
    barriers: objections.filter(({ isBarrier }) => isBarrier),
  }
}
type Comparison = ReturnType<typeof compareAnimalWithAnswers>

/**
 * Returns how well an animal fits, in percent. The animal that the user has always wanted counts like two fulfilled
 * expectations, another one of its category like one.
 */
function calculateScore({ sufficient, fulfilled, unfulfilled, cautions, wish }: Comparison, hasAnimalWish: boolean) {
  // Users who can offer much more than necessary may like a more demanding animal better.
  const fit = sufficient.reduce((sum, { surplus }) => sum + 1 - 0.08 * surplus, 0) / (sufficient.length || 1)
  const wishCount = fulfilled.length + unfulfilled.length + (hasAnimalWish ? 2 : 0)
  const fulfilledCount = fulfilled.length + (wish.wishedWord ? 2 : wish.isCategoryWished ? 1 : 0)
  return Math.round(Math.max(10, 10 + 45 * fit + 42 * (fulfilledCount / (wishCount || 1)) - 15 * cautions.length))
}

/** Returns sentences that explain a recommendation. They quote the answers of the user. */
function explainRecommendation({ about, sufficient, fulfilled, unfulfilled, cautions, wish }: Comparison): unknown[] {
  const cautionTexts = [
    ...cautions.map(({ explanation }) => explanation),
    ...(unfulfilled.length ? [`${joinQuotes(unfulfilled)}要靠别的伙伴`] : []),
  ]
  return [
    about,
    fulfilled.length && `你期待的${joinQuotes(fulfilled)}，正是它的长处`,
    sufficient
      .slice(0, 2)
      .map(({ explanation }) => explanation)
      .join('，'),
    wish.wishedWord && `你也说过，一直想养「${wish.wishedWord}」`,
    cautionTexts.length && `要留意：${cautionTexts.join('；')}`,
  ]
}

/** Returns a sentence about a protected animal that the user wants. Such animals are never recommended. */
function explainProtectedAnimal(answers: AnswersByQuestion, comparisons: Comparison[]) {
  for (const guide of GUIDES) {
    const protectionTag = guide.tags.find((tag) => tag.includes('保护'))
    const { wishedWord } = protectionTag ? findWishesFor(guide, answers) : {}
    // Ignores a general word such as "bird", because it can also mean another animal.
    if (wishedWord && !comparisons.some(({ wish }) => wish.wishedWord === wishedWord))
      return `「${wishedWord}」这次没有推荐：${protectionTag}，要有合法来源的证明，手续也要先问清`
  }
}

/** Returns sentences that explain why the wanted animal is missing, and why there are only a few recommendations. */
function explainMissingAnimals(impossible: Comparison[], possible: Comparison[]): unknown[] {
  const isWishedAnimalPossible = possible.some(({ wish }) => wish.wishedWord)
  const missingAnimals = impossible
    .filter(({ wish }) => wish.wishedWord)
    .sort((a, b) => a.barriers.length - b.barriers.length)
  // An answer that is the only reason against an animal has more weight than one of several reasons.
  const weights: Record<string, number> = {}
  for (const { barriers } of impossible)
    for (const { text } of barriers) weights[text] = (weights[text] ?? 0) + 1 / barriers.length ** 2
  const reasons = Object.keys(weights).sort((a, b) => weights[b]! - weights[a]!)
  return [
    missingAnimals[0] &&
      !isWishedAnimalPossible &&
      `「${missingAnimals[0].wish.wishedWord}」这次没有推荐：${missingAnimals[0].barriers.map(({ explanation }) => explanation).join('；')}`,
    possible.length < MAX_RECOMMENDATIONS &&
      `你说了${joinQuotes(reasons.slice(0, 3))}，合适的只有这 ${possible.length} 种`,
  ]
}

/** Returns the best animals, but at first only two of each category. */
function selectRecommendations<Candidate extends Comparison>(ranking: Candidate[]) {
  const isOverCategoryLimit = ({ breed }: Candidate, position: number) =>
    ranking.slice(0, position).filter((comparison) => comparison.breed.catatoryId === breed.catatoryId).length >=
    MAX_PER_CATEGORY
  const overLimit = ranking.filter(isOverCategoryLimit)
  const selected = [...ranking.filter((comparison) => !overLimit.includes(comparison)), ...overLimit].slice(
    0,
    MAX_RECOMMENDATIONS,
  )
  return ranking.filter((comparison) => selected.includes(comparison))
}

async function createAdvice(answers: AnswersByQuestion): Promise<PetAdvice[]> {
  const [, petName] = ownWords.getEnteredTexts(answers)
  await waitForGuides()
  const comparisons = GUIDES.filter((guide) => guide.choice).map((guide) => compareAnimalWithAnswers(guide, answers))
  const hasAnimalWish = comparisons.some(({ wish }) => wish.isCategoryWished)
  const possible = comparisons
    .filter(({ barriers }) => !barriers.length)
    .map((comparison) => ({ ...comparison, score: calculateScore(comparison, hasAnimalWish) }))
    .sort((a, b) => b.score - a.score)
  const impossible = comparisons.filter(({ barriers }) => barriers.length)
  const explanations = [
    petName && petName.length <= MAX_PET_NAME_LENGTH && `叫它「${petName}」吧`,
    explainProtectedAnimal(answers, comparisons),
    ...explainMissingAnimals(impossible, possible),
  ]
  return selectRecommendations(possible).map((comparison, index) => ({
    varietyId: comparison.breed.id,
    name: comparison.breed.name,
    score: comparison.score,
    reason: [...explainRecommendation(comparison), ...(index ? [] : explanations)]
      .filter(Boolean)
      .map((sentence) => `${sentence}。`)
      .join(''),
    rank: index + 1,
  }))
}

/** Questionnaire that recommends animals for the user's home and habits. */
export const petChoice: Questionnaire = {
  survey: {
    id: 'pet-choice',
    title: 'AI 智能选宠',
    description: '聊聊你的生活，我来看看哪只小动物适合你。',
    children: [housing, time, money, experience, wishes, household, dislike, ownWords].map(({ question }) => question),
  },
  evaluateAnswers: async (answers) => ({ advice: await createAdvice(answers) }),
}
