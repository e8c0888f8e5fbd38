import type { AnswersByQuestion, SurveyProject, SurveyQuestion } from '../../app/data/ai/survey'

/** A questionnaire, and a function that returns the result for a user's answers. */
export interface Questionnaire {
  survey: SurveyProject['survey']
  evaluateAnswers: (answers: AnswersByQuestion) => unknown
}

/** The text of each choice, with the value that it has for the evaluation. */
type Meanings<Meaning> = Record<string, Meaning>

/** Creates a question with choices. The ids of the choices depend on their order, so add new ones at the end. */
export function createChoiceQuestion<Meaning>(
  id: number,
  type: 'Radio' | 'Checkbox',
  title: string,
  meanings: Meanings<Meaning>,
) {
  const choices = Object.entries(meanings).map(([text, meaning], index) => ({
    id: id * 100 + index + 1,
    text,
    meaning,
  }))
  const question: SurveyQuestion = {
    id,
    type,
    title,
    children: choices.map((option) => ({ id: option.id, title: option.text })),
  }
  /** Returns the options that the user has chosen, in the order of the question. */
  const getChosenOptions = (answers: AnswersByQuestion) => {
    const chosenIds = [answers[id] ?? []].flat().map(String)
    return choices.filter((option) => chosenIds.includes(String(option.id)))
  }
  return { question, getChosenOptions }
}

/** Creates a question with text fields, one for each label. */
export function createTextQuestion(id: number, title: string, ...labels: string[]) {
  const children = labels.map((label, index) => ({ id: id * 100 + index + 1, title: label }))
  const question: SurveyQuestion = { id, type: 'FillBlank', title, children }
  const getEnteredTexts = (answers: AnswersByQuestion) =>
    children.map((blank) => String(answers[blank.id] ?? '').trim())
  return { question, getEnteredTexts }
}
