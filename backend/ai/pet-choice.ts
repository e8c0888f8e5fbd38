import type { GivenAnswers, PetAdvice } from '../../app/data/ai/survey'
import { varietyCalled } from '../pets/categories'
import { GUIDES, guidesRead } from '../pets/guides'
import type { Guide } from '../pets/guides/guide'
import { readWish } from './own-wish'
import { blanks, choice, type Questionnaire } from './questionnaire'

/** What an animal needs is counted in the same four steps. */
const home = choice(101, 'Radio', '你现在住在什么样的地方？', {
  合租的一个房间: 1,
  自己的小公寓: 2,
  宽敞的楼房: 3,
  带院子的房子: 4,
})
const time = choice(102, 'Radio', '平常的一天，你能留给它多少时间？', {
  十来分钟: 1,
  半小时左右: 2,
  一两个小时: 3,
  几乎整天在家: 4,
})
const money = choice(103, 'Radio', '每个月愿意为它花多少钱？', {
  一百元以内: 1,
  一百到三百元: 2,
  三百到八百元: 3,
  只要它好就行: 4,
})
const experience = choice(104, 'Radio', '你照顾过动物吗？', {
  这是第一次: 1,
  小时候养过: 2,
  养过好几年: 3,
  家里一直有动物: 4,
})
const wishes = choice(105, 'Checkbox', '你最期待它带来什么？可以选几个。', {
  抱在怀里的温暖: 'cuddle',
  一起出门跑跑: 'run',
  安安静静地看着它: 'watch',
  教它本领和它玩: 'play',
  省心好打理: 'easy',
})
const household = choice(106, 'Checkbox', '家里还有谁？', {
  只有我自己: '',
  小朋友: 'kids',
  老人: 'elders',
  容易过敏的人: 'allergy',
  别的宠物: 'pets',
})
const dislike = choice(107, 'Radio', '下面哪件事，你最受不了？', {
  到处是毛: 'hair',
  清早或半夜的声音: 'noise',
  喂它吃活虫: 'insects',
  都能接受: '',
})
const ownWords = blanks(108, '最后两件小事，空着也没关系。', '一直想养的动物', '想给它起的名字')

/**
 * What the user has for each need of an animal; how it fits, and what to say if it doesn't. Room and experience can be
 * made up for by a step, time and money can't.
 */
const MEANS = [
  { need: 'room', asked: home, stretch: 1, fits: '「$」住得下它', lacks: '它需要的地方比「$」大一些' },
  { need: 'time', asked: time, stretch: 0, fits: '每天「$」照顾得过来', lacks: '每天「$」陪它还不够' },
  { need: 'money', asked: money, stretch: 0, fits: '每月「$」养得起', lacks: '每月的花费会超过「$」' },
  { need: 'experience', asked: experience, stretch: 1, fits: '「$」也养得好', lacks: '「$」的话，先多做些功课' },
] as const

/** What to say of an animal that bothers somebody in the house. */
const TROUBLE: Record<string, string> = {
  kids: '它不适合有「$」的家',
  elders: '它力气大，「$」带它出门要当心',
  pets: '要和「$」分开住',
  allergy: '家里有「$」',
  hair: '它会掉毛，而你受不了「$」',
  noise: '它会出声，而你受不了「$」',
  insects: '它离不开活虫，而你受不了「$」',
}
/** No care helps against these. */
const UNBEARABLE = ['kids', 'allergy', 'hair', 'noise', 'insects']

const quote = (text: string, said: string) => text.replace('$', () => said)
const quoted = (texts: string[]) => texts.map((text) => `「${text}」`).join('')

const MOST_ADVICE = 5
const LONGEST_NAME = 20
const LONGEST_WISH = 100
/** Who may not like one cat may not like five. */
const MOST_OF_A_KIND = 2

function wishFor({ name }: Guide, answers: GivenAnswers) {
  const [ownWish] = ownWords.typedIn(answers)
  return readWish(ownWish!.slice(0, LONGEST_WISH), varietyCalled(name)!)
}

/** What speaks for and against an animal in somebody's life. */
function compare(guide: Guide, answers: GivenAnswers) {
  const { needs, gives, bothers } = guide.choice!
  const wish = wishFor(guide, answers)
  const wanted = wishes.chosenIn(answers)
  const isGranted = ({ meaning }: { meaning: string }) => gives.some((one) => one === meaning)
  const means = MEANS.flatMap(({ need, asked, stretch, fits, lacks }) =>
    asked.chosenIn(answers).map(({ text, meaning }) => {
      const spare = meaning - needs[need]
      return { text, spare, isBarrier: spare < -stretch, says: quote(spare < 0 ? lacks : fits, text) }
    }),
  )
  const trouble = [...household.chosenIn(answers), ...dislike.chosenIn(answers)]
    .filter(({ meaning }) => bothers.some((one) => one === meaning))
    .map(({ text, meaning }) => ({
      text,
      isBarrier: UNBEARABLE.includes(meaning),
      says: quote(TROUBLE[meaning]!, text),
    }))
  const refusal = wish.refused ? [{ text: `不要${wish.refused}`, isBarrier: true, says: '你不想养' }] : []
  const against = [...refusal, ...trouble, ...means.filter(({ spare }) => spare < 0)]
  return {
    breed: varietyCalled(guide.name)!,
    about: guide.summary.split('。')[0],
    wish,
    enough: means.filter(({ spare }) => spare >= 0).sort((a, b) => a.spare - b.spare),
    granted: wanted.filter(isGranted).map(({ text }) => text),
    missed: wanted.filter((one) => !isGranted(one)).map(({ text }) => text),
    cautions: against.filter(({ isBarrier }) => !isBarrier),
    /** With one of these it cannot work. */
    barriers: against.filter(({ isBarrier }) => isBarrier),
  }
}
type Comparison = ReturnType<typeof compare>

/** In percent. The animal that somebody longs for counts as two more wishes, another one of its kind grants one. */
function scoreOf({ enough, granted, missed, cautions, wish }: Comparison, isLonging: boolean) {
  // Who has far more than it takes would like another animal as well.
  const fit = enough.reduce((sum, { spare }) => sum + 1 - 0.08 * spare, 0) / (enough.length || 1)
  const wishes = granted.length + missed.length + (isLonging ? 2 : 0)
  const fulfilled = granted.length + (wish.longedFor ? 2 : wish.isAkin ? 1 : 0)
  return Math.round(Math.max(10, 10 + 45 * fit + 42 * (fulfilled / (wishes || 1)) - 15 * cautions.length))
}

/** In the user's own words. */
function reasonOf({ about, enough, granted, missed, cautions, wish }: Comparison): unknown[] {
  const toMind = [...cautions.map(({ says }) => says), ...(missed.length ? [`${quoted(missed)}要靠别的伙伴`] : [])]
  return [
    about,
    granted.length && `你期待的${quoted(granted)}，正是它的长处`,
    enough
      .slice(0, 2)
      .map(({ says }) => says)
      .join('，'),
    wish.longedFor && `你也说过，一直想养「${wish.longedFor}」`,
    toMind.length && `要留意：${toMind.join('；')}`,
  ]
}

/** No animal that the law protects is recommended; whoever longs for one reads that it is protected. */
function explainLaw(answers: GivenAnswers, compared: Comparison[]) {
  for (const guide of GUIDES) {
    const law = guide.tags.find((tag) => tag.includes('保护'))
    const { longedFor } = law ? wishFor(guide, answers) : {}
    // "A bird" may be another one.
    if (longedFor && !compared.some(({ wish }) => wish.longedFor === longedFor))
      return `「${longedFor}」这次没有推荐：${law}，要有合法来源的证明，手续也要先问清`
  }
}

/** Why the animal that somebody longs for isn't there, and why there is little to choose from. */
function explain(impossible: Comparison[], possible: Comparison[]): unknown[] {
  const isThere = possible.some(({ wish }) => wish.longedFor)
  const missing = impossible.filter(({ wish }) => wish.longedFor).sort((a, b) => a.barriers.length - b.barriers.length)
  // What alone stands in an animal's way counts more than one reason among many.
  const weights: Record<string, number> = {}
  for (const { barriers } of impossible)
    for (const { text } of barriers) weights[text] = (weights[text] ?? 0) + 1 / barriers.length ** 2
  const reasons = Object.keys(weights).sort((a, b) => weights[b]! - weights[a]!)
  return [
    missing[0] &&
      !isThere &&
      `「${missing[0].wish.longedFor}」这次没有推荐：${missing[0].barriers.map(({ says }) => says).join('；')}`,
    possible.length < MOST_ADVICE && `你说了${quoted(reasons.slice(0, 3))}，合适的只有这 ${possible.length} 种`,
  ]
}

/** The best ones, but first two of each kind. */
function pick<One extends Comparison>(ranking: One[]) {
  const isOneTooMany = ({ breed }: One, place: number) =>
    ranking.slice(0, place).filter((one) => one.breed.catatoryId === breed.catatoryId).length >= MOST_OF_A_KIND
  const spare = ranking.filter(isOneTooMany)
  const picked = [...ranking.filter((one) => !spare.includes(one)), ...spare].slice(0, MOST_ADVICE)
  return ranking.filter((one) => picked.includes(one))
}

async function advise(answers: GivenAnswers): Promise<PetAdvice[]> {
  const [, petName] = ownWords.typedIn(answers)
  await guidesRead()
  const all = GUIDES.filter((guide) => guide.choice).map((guide) => compare(guide, answers))
  const isLonging = all.some(({ wish }) => wish.isAkin)
  const possible = all
    .filter(({ barriers }) => !barriers.length)
    .map((one) => ({ ...one, score: scoreOf(one, isLonging) }))
    .sort((a, b) => b.score - a.score)
  const impossible = all.filter(({ barriers }) => barriers.length)
  const extra = [
    petName && petName.length <= LONGEST_NAME && `叫它「${petName}」吧`,
    explainLaw(answers, all),
    ...explain(impossible, possible),
  ]
  return pick(possible).map((one, place) => ({
    varietyId: one.breed.id,
    name: one.breed.name,
    score: one.score,
    reason: [...reasonOf(one), ...(place ? [] : extra)]
      .filter(Boolean)
      .map((sentence) => `${sentence}。`)
      .join(''),
    rank: place + 1,
  }))
}

/** Finds the animals that suit somebody's life. */
export const petChoice: Questionnaire = {
  survey: {
    id: 'pet-choice',
    title: 'AI 智能选宠',
    description: '聊聊你的生活，我来看看哪只小动物适合你。',
    children: [home, time, money, experience, wishes, household, dislike, ownWords].map(({ question }) => question),
  },
  evaluate: async (answers) => ({ advice: await advise(answers) }),
}
