import type { AnswersByQuestion } from '../../app/data/ai/survey'
import { DIMENSIONS } from './personality-questions'
import { ANIMALS } from './personality-animals'
import { createChoiceQuestion, type Questionnaire } from './questionnaire'

const questions = DIMENSIONS.map(({ title, choices }, index) =>
  createChoiceQuestion(201 + index, 'Radio', title, choices),
)

/** Score for a question that the user has not answered. */
const MIDDLE_SCORE = 6

/**
 * Returns how similar two people are, from -1 to 1. A person with extreme scores and one with moderate scores are
 * similar if they have the same preferences.
 */
function calculateSimilarity(scores: number[], otherScores: number[]) {
  const toDeviations = (values: number[]) => values.map((score) => score - MIDDLE_SCORE)
  const [deviations, otherDeviations] = [toDeviations(scores), toDeviations(otherScores)]
  const product = deviations.reduce((sum, deviation, index) => sum + deviation * otherDeviations[index]!, 0)
  return product / (Math.hypot(...deviations) * Math.hypot(...otherDeviations) || 1)
}

/** Finds the animal whose scores are the most similar to those of the user. */
function findPersonality(answers: AnswersByQuestion) {
  const scores = questions.map((question) => question.getChosenOptions(answers)[0]?.meaning ?? MIDDLE_SCORE)
  const ranking = ANIMALS.map((animal) => ({ animal, alike: calculateSimilarity(animal.scores, scores) }))
  const { animal, alike: similarity } = ranking.reduce((best, candidate) =>
    candidate.alike > best.alike ? candidate : best,
  )
  const { icon, name, nickname, about } = animal
  return {
    pet: { petName: name, petIcon: icon, nickname, reason: about, score: Math.round(50 + 50 * similarity) },
    dimensionScores: Object.fromEntries(DIMENSIONS.map(({ code }, index) => [code, scores[index]])),
    dimensions: Object.fromEntries(
      DIMENSIONS.map(({ code, meanings }, index) => {
        const score = scores[index]!
        const levelIndex = score >= 7 ? 2 : score <= 5 ? 0 : 1
        return [code, { score, level: 'LMH'[levelIndex], description: meanings[levelIndex] }]
      }),
    ),
  }
}

/** Questionnaire that tells users which animal matches their personality. */
export const personality: Questionnaire = {
  survey: {
    id: 'personality',
    title: '宠物专属性格测试',
    description: '十五个小问题，看看哪只宠物住在你的性格里。',
    children: questions.map(({ question }) => question),
  },
  evaluateAnswers: findPersonality,
}
