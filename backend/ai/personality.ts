import type { GivenAnswers } from '../../app/data/ai/survey'
import { DIMENSIONS } from './dimensions'
import { ANIMALS } from './personality-animals'
import { choice, type Questionnaire } from './questionnaire'

const questions = DIMENSIONS.map(({ title, choices }, place) => choice(201 + place, 'Radio', title, choices))

/** Of somebody who left a question out. */
const MIDDLE = 6

/** How alike two people are, from -1 to 1: both lean the same way, however strongly. */
function likeness(some: number[], others: number[]) {
  const leanings = (scores: number[]) => scores.map((score) => score - MIDDLE)
  const [one, other] = [leanings(some), leanings(others)]
  const product = one.reduce((sum, leaning, place) => sum + leaning * other[place]!, 0)
  return product / (Math.hypot(...one) * Math.hypot(...other) || 1)
}

/** Which animal somebody is: the one who leans the same way. */
function recognise(answers: GivenAnswers) {
  const scores = questions.map((question) => question.chosenIn(answers)[0]?.meaning ?? MIDDLE)
  const ranking = ANIMALS.map((animal) => ({ animal, alike: likeness(animal.scores, scores) }))
  const { animal, alike } = ranking.reduce((best, one) => (one.alike > best.alike ? one : best))
  const { icon, name, nickname, about } = animal
  return {
    pet: { petName: name, petIcon: icon, nickname, reason: about, score: Math.round(50 + 50 * alike) },
    dimensionScores: Object.fromEntries(DIMENSIONS.map(({ code }, place) => [code, scores[place]])),
    dimensions: Object.fromEntries(
      DIMENSIONS.map(({ code, meanings }, place) => {
        const score = scores[place]!
        const step = score >= 7 ? 2 : score <= 5 ? 0 : 1
        return [code, { score, level: 'LMH'[step], description: meanings[step] }]
      }),
    ),
  }
}

/** Finds out which animal somebody is at heart. */
export const personality: Questionnaire = {
  survey: {
    id: 'personality',
    title: '宠物专属性格测试',
    description: '十五个小问题，看看哪只宠物住在你的性格里。',
    children: questions.map(({ question }) => question),
  },
  evaluate: recognise,
}
