import type { GivenAnswers, SurveyProject, SurveyQuestion } from '../../app/data/ai/survey'

/** A set of questions and what follows from the answers to them. */
export interface Questionnaire {
  survey: SurveyProject['survey']
  evaluate: (answers: GivenAnswers) => unknown
}

/** What can be chosen, and what each choice means to whoever evaluates the answers. */
type Meanings<Meaning> = Record<string, Meaning>

/** A question whose choices mean something. Ids are made from the question's, so new choices go to the end. */
export function choice<Meaning>(id: number, type: 'Radio' | 'Checkbox', title: string, meanings: Meanings<Meaning>) {
  const choices = Object.entries(meanings).map(([text, meaning], place) => ({
    id: id * 100 + place + 1,
    text,
    meaning,
  }))
  const question: SurveyQuestion = {
    id,
    type,
    title,
    children: choices.map((one) => ({ id: one.id, title: one.text })),
  }
  /** What was chosen, in the order of the question. */
  const chosenIn = (answers: GivenAnswers) => {
    const given = [answers[id] ?? []].flat().map(String)
    return choices.filter((one) => given.includes(String(one.id)))
  }
  return { question, chosenIn }
}

/** A question to answer in one's own words, in one or more blanks. */
export function blanks(id: number, title: string, ...wanted: string[]) {
  const children = wanted.map((text, place) => ({ id: id * 100 + place + 1, title: text }))
  const question: SurveyQuestion = { id, type: 'FillBlank', title, children }
  const typedIn = (answers: GivenAnswers) => children.map((blank) => String(answers[blank.id] ?? '').trim())
  return { question, typedIn }
}
