import { computed, ref, shallowRef, watch } from 'vue'
import type { AnswersByQuestion, SurveyOption, SurveyQuestion } from '../../data/ai/survey'
import { buildDraftKey } from '../../services/session'
import { onUnload } from '../../shell/page'
import { storage } from '../../shell/storage'

/**
 * The questions of a quiz, the current question and the user's answers. They are stored on the phone in case the app is
 * closed, and removed when the user leaves the page.
 */
export function useAnswers(quizId: string) {
  const key = buildDraftKey(`quiz_${quizId}`)
  const questions = shallowRef<SurveyQuestion[]>([])
  /** Index of the current question. Equals the number of questions when all are answered. */
  const currentStep = ref(0)
  const userAnswers = ref<AnswersByQuestion>({})

  const hasAnswers = computed(() => Object.keys(userAnswers.value).length > 0)
  const totalSteps = computed(() => questions.value.length)
  const currentQuestion = computed<SurveyQuestion | undefined>(() => questions.value[currentStep.value])

  const selectedIds = computed(() => {
    const { id } = currentQuestion.value ?? {}
    return id === undefined ? [] : [userAnswers.value[id] ?? []].flat()
  })
  const isOptionSelected = (id: SurveyOption['id']) => selectedIds.value.includes(id)
  const canConfirmCheckbox = computed(() => currentQuestion.value?.type === 'Checkbox' && selectedIds.value.length > 0)

  /** Selects an answer. With a multiple choice, selecting an answer again removes it. */
  function selectAnswer(optionId: SurveyOption['id']) {
    const { id, type } = currentQuestion.value!
    if (type === 'Radio') userAnswers.value[id] = optionId
    else if (isOptionSelected(optionId))
      userAnswers.value[id] = selectedIds.value.filter((selectedId) => selectedId !== optionId)
    else userAnswers.value[id] = [...selectedIds.value, optionId]
  }

  /** Saves the text of a text field. */
  const setFieldText = (blankId: SurveyOption['id'], text: string) => void (userAnswers.value[blankId] = text)

  function setQuestionsAndLoadDraft(newQuestions: SurveyQuestion[]) {
    const { answers = {}, step = 0 } = storage.get<{ answers: AnswersByQuestion; step: number }>(key) ?? {}
    questions.value = newQuestions
    userAnswers.value = answers
    currentStep.value = Math.min(step, newQuestions.length)
  }
  const saveDraft = () => storage.trySet(key, { answers: userAnswers.value, step: currentStep.value })
  watch([userAnswers, currentStep], saveDraft, { deep: true })
  onUnload(() => storage.remove(key))

  /** Removes all answers and returns to the first question. */
  function clearAnswers() {
    currentStep.value = 0
    userAnswers.value = {}
  }

  return {
    questions,
    currentStep,
    totalSteps,
    currentQuestion,
    userAnswers,
    hasAnswers,
    isOptionSelected,
    canConfirmCheckbox,
    setQuestionsAndLoadDraft,
    selectAnswer,
    setFieldText,
    clearAnswers,
  }
}
