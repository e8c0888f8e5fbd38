import type { GivenAnswers, PetAdvice } from '../../app/data/ai/survey'
import { varietyCalled } from '../pets/categories'
import { type Candidate, readCandidates } from './candidates'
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

/** What the user has, in the order in which candidates name their needs; how it fits, and what to mind if it doesn't. */
const MEANS = [
  { asked: home, fits: '「$」住得下它', lacks: '它需要的地方比「$」大一些' },
  { asked: time, fits: '每天「$」照顾得过来', lacks: '每天「$」陪它还不太够' },
  { asked: money, fits: '每月「$」养得起', lacks: '每月的花费会超过「$」' },
  { asked: experience, fits: '「$」也养得好', lacks: '「$」的话，先多做些功课' },
]

const WARNINGS: Record<string, string> = {
  kids: '和「$」相处时，要有大人在旁边',
  elders: '它力气大，「$」带它出门要当心',
  allergy: '家里有「$」，先去接触几次再决定',
  pets: '要和「$」分开住',
  hair: '它会掉毛，而你受不了「$」',
  noise: '它会出声，而你受不了「$」',
  insects: '它离不开活虫，而你受不了「$」',
}

const quote = (text: string, said: string) => text.replace('$', () => said)
const quoted = (chosen: { text: string }[]) => chosen.map(({ text }) => `「${text}」`).join('')

const MOST_ADVICE = 5
const LONGEST_NAME = 20
/** Who may not like one cat may not like five. */
const MOST_OF_A_KIND = 2

/** What speaks for and against an animal in somebody's life. */
function compare({ name, needs, gives, bothers, about }: Candidate, answers: GivenAnswers) {
  const breed = varietyCalled(name)!
  const means = MEANS.flatMap(({ asked, fits, lacks }, place) =>
    asked.chosenIn(answers).map(({ text, meaning }) => {
      const spare = meaning - needs[place]!
      return { spare, text: quote(spare < 0 ? lacks : fits, text) }
    }),
  )
  const wanted = wishes.chosenIn(answers)
  const [longedFor = ''] = ownWords.typedIn(answers)
  // "猫" means all of them, "想养会说话的鹦鹉" each one that is called so.
  const names = [name, name.slice(-2), breed.catatoryName!, ...(breed.alias?.split('、') ?? [])]
  const itsName =
    names.find((one) => longedFor.includes(one)) ?? (names.some((one) => one.includes(longedFor)) && longedFor)
  return {
    breed,
    about,
    enough: means.filter(({ spare }) => spare >= 0).sort((a, b) => a.spare - b.spare),
    lacking: means.filter(({ spare }) => spare < 0),
    granted: wanted.filter(({ meaning }) => gives.includes(meaning)),
    missed: wanted.filter(({ meaning }) => !gives.includes(meaning)),
    trouble: [...household.chosenIn(answers), ...dislike.chosenIn(answers)].filter(({ meaning }) =>
      bothers.includes(meaning),
    ),
    longedFor: itsName || '',
  }
}
type Comparison = ReturnType<typeof compare>

/** In percent. */
function scoreOf({ enough, lacking, granted, missed, trouble, longedFor }: Comparison) {
  // What is lacking weighs much; who has far more than it takes would like another animal as well.
  const fit = [...enough.map(({ spare }) => 1 - 0.08 * spare), ...lacking.map(({ spare }) => 1 + 0.4 * spare)]
  const average = fit.reduce((sum, one) => sum + one, 0) / (fit.length || 1)
  const wishes = granted.length / (granted.length + missed.length || 1)
  const score = 10 + 45 * average + 42 * wishes - 20 * trouble.length + (longedFor ? 15 : 0)
  return Math.round(Math.min(99, Math.max(10, score)))
}

/** In the user's own words. */
function reasonOf({ about, enough, lacking, granted, missed, trouble, longedFor }: Comparison) {
  const cautions = [
    ...trouble.map(({ text, meaning }) => quote(WARNINGS[meaning]!, text)),
    ...lacking.map(({ text }) => text),
    ...(missed.length ? [`${quoted(missed)}要靠别的伙伴`] : []),
  ]
  const sentences = [
    about,
    granted.length && `你期待的${quoted(granted)}，正是它的长处`,
    enough
      .slice(0, 2)
      .map(({ text }) => text)
      .join('，'),
    longedFor && `你也说过，一直想养「${longedFor}」`,
    cautions.length && `要留意：${cautions.join('；')}`,
  ]
  return sentences
    .filter(Boolean)
    .map((one) => `${one}。`)
    .join('')
}

async function advise(answers: GivenAnswers): Promise<PetAdvice[]> {
  const [, petName] = ownWords.typedIn(answers)
  const ranking = (await readCandidates())
    .map((one) => compare(one, answers))
    .map((one) => ({ ...one, score: scoreOf(one) }))
    .sort((a, b) => b.score - a.score)
  const best = ranking.filter(({ breed }, place) => {
    const better = ranking.slice(0, place).filter((one) => one.breed.catatoryId === breed.catatoryId)
    return better.length < MOST_OF_A_KIND
  })
  return best.slice(0, MOST_ADVICE).map((one, place) => ({
    varietyId: one.breed.id,
    name: one.breed.name,
    score: one.score,
    reason: reasonOf(one) + (place || !petName || petName.length > LONGEST_NAME ? '' : `叫它「${petName}」吧。`),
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
