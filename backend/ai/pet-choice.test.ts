import { expect, test } from 'vitest'
import type { AnswersByQuestion, PetAdvice } from '../../app/data/ai/survey'
import { findBreed } from '../pets/categories'
import { petChoice } from './pet-choice'

const questions = petChoice.survey!.children!

/**
 * Answers the questionnaire with the choices that have these texts. A text that is no choice becomes the answer to "the
 * animal that you have always wanted".
 */
async function getAdvice(...texts: string[]) {
  const answers: AnswersByQuestion = {}
  for (const text of texts) {
    const question = questions.find(({ children }) => children.some(({ title }) => title === text))
    const option = question?.children.find(({ title }) => title === text)
    if (!question) answers[questions.at(-1)!.children[0]!.id] = text
    else if (question.type === 'Radio') answers[question.id] = option!.id
    else answers[question.id] = [answers[question.id] ?? [], option!.id].flat()
  }
  const { advice } = (await petChoice.evaluateAnswers(answers)) as { advice: PetAdvice[] }
  return advice.map((recommendation) => ({
    ...recommendation,
    kind: findBreed(recommendation.varietyId)!.catatoryName!,
  }))
}

const ROOM = ['合租的一个房间', '十来分钟', '一百元以内', '这是第一次']
const FLAT = ['自己的小公寓', '一两个小时', '三百到八百元', '这是第一次']
const HOUSE = ['宽敞的楼房', '一两个小时', '三百到八百元', '养过好几年']

test.each<[said: string[], best: string, never: string]>([
  [[...ROOM, '省心好打理', '到处是毛'], '观赏鱼', '猫 狗 兔子'],
  [[...FLAT, '抱在怀里的温暖', '安安静静地看着它'], '猫', ''],
  [[...FLAT, '抱在怀里的温暖', '容易过敏的人'], '狗', '猫 兔子 鸟'],
  [[...FLAT, '抱在怀里的温暖', '不要猫，我怕猫'], '狗', '猫'],
  [[...FLAT, '抱在怀里的温暖', '除了猫和狗都行'], '兔子', '猫 狗'],
  [[...FLAT, '抱在怀里的温暖', '不掉毛的狗'], '狗', ''],
  [[...FLAT, '教它本领和它玩', '没养过猫，想养'], '猫', ''],
  [[...FLAT, '教它本领和它玩', '仓鼠'], '仓鼠', ''],
  [[...ROOM, '安安静静地看着它', '小朋友'], '观赏鱼', '龟 蜥蜴守宫'],
  [[...HOUSE, '一起出门跑跑'], '狗', ''],
  [[...HOUSE, '一起出门跑跑', '清早或半夜的声音', '小朋友'], '狗', '鸟 仓鼠'],
  [['带院子的房子', '十来分钟', '只要它好就行', '家里一直有动物', '一起出门跑跑'], '观赏鱼', '狗 猫'],
])('recommends suitable animals for %j', async (texts, bestCategory, excludedCategories) => {
  const kinds = (await getAdvice(...texts)).map(({ kind }) => kind)
  expect(kinds[0]).toBe(bestCategory)
  expect(kinds.filter((kind) => excludedCategories.split(' ').includes(kind))).toEqual([])
})

test('recommends at least four animals, even for very limited users', async () => {
  const dislikes = questions.find(({ title }) => title.includes('受不了'))!.children
  for (const { title } of dislikes) {
    const advice = await getAdvice(...ROOM, '容易过敏的人', title)
    expect(advice.length, title).toBeGreaterThanOrEqual(4)
  }
})

test('explains in the first recommendation why there are only a few and why the wanted animal is missing', async () => {
  const [first, ...others] = await getAdvice(...ROOM, '省心好打理', '不要鱼')
  expect(first!.reason).toContain(`不要鱼」，合适的只有这 ${others.length + 1} 种。`)
  expect((await getAdvice(...FLAT, '抱在怀里的温暖', '边牧'))[0]!.reason).toContain(
    '「边牧」这次没有推荐：它需要的地方比「自己的小公寓」大一些',
  )
  expect((await getAdvice(...HOUSE, '安安静静地看着它', '乌龟'))[0]!.reason).toContain('「乌龟」这次没有推荐：受保护')
})
