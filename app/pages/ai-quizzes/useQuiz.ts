import { reactive, ref } from 'vue'
import { getErrorOrOfflineMessage } from '../../composables/send-or-show-error'
import { saveAnswer, type AnswersByQuestion, type SurveyQuestion } from '../../data/ai/survey'
import { getErrorMessage, hasSucceeded, type ApiResponse } from '../../services/reply'
import { showToast } from '../../shell/overlays'
import { log } from '../../shell/log'
import { useAnswers } from './useAnswers'
import { useTypedMessage } from './useTypedMessage'
import { useWaitWhileOpen } from './useWhileOpen'

interface QuizOptions<Evaluation, Result extends object> {
  /** Where the answers go. */
  survey: { projectId: string; token?: string; agent?: string }
  greeting: () => string
  /** Milliseconds before the greeting, between it and the first question, and between an answer and what follows. */
  pauses: { greeting: number; first: number; next: number }
  texts: {
    /** Said while the answers are on their way, and shown while they are thought about. */
    sending: string
    evaluating: string
    /** For a refusal that does not explain itself, and for an answer without a result. */
    refused: string
    noResult: string
  }
  /** Asks what follows from the answers. */
  evaluate: (answerId: number | string) => Promise<ApiResponse<Evaluation>>
  /** The result in what was told, if there is one. */
  parseResult: (evaluation: Evaluation) => Result | undefined
  showResult: (result: Result) => void
  /** Nobody could say what follows. */
  handleError: (error: unknown) => void
}

/** A conversation in which one question follows the other, up to the result. */
export function useQuiz<Evaluation, Result extends object>(options: QuizOptions<Evaluation, Result>) {
  const { survey, pauses, texts } = options
  const { typeMessage, pause, clearMessage, ...message } = useTypedMessage()
  const { startAnswering, selectAnswer, clearAnswers, ...answers } = useAnswers(survey.projectId)
  const { questions, currentStep, currentQuestion, userAnswers, hasAnswers, canConfirmCheckbox } = answers
  const waitWhileOpen = useWaitWhileOpen()

  /** The assistant considers what was answered, or what comes of it. */
  const isThinking = ref(false)
  /** The first question has been asked. */
  const hasStartedAnswering = ref(false)
  /** Shown while the answers are thought about. */
  const waitingText = ref('')
  /** There is no result yet, and the user can ask for it once more. */
  const canRetry = ref(false)
  /** Milliseconds since the epoch. */
  const startTime = ref(0)
  /** The answers that the backend has, and its name for them. */
  let savedAnswers: { answers: AnswersByQuestion; id: number | string } | undefined
  /** An answer was just given: a second tap belongs to the same question. */
  let isChangingQuestion = false

  /** The questions have come. */
  function startQuiz(newQuestions: SurveyQuestion[]) {
    startAnswering(newQuestions)
    startTime.value = Date.now()
    // When the app ended, all may have been answered already.
    void (currentQuestion.value ? startIntroduction() : submitAnswers())
  }

  async function startIntroduction() {
    await pause(pauses.greeting)
    await typeMessage(options.greeting())
    await pause(pauses.first)
    await askQuestion()
    hasStartedAnswering.value = true
  }

  const askQuestion = () => typeMessage(currentQuestion.value?.title ?? '', { isQuestion: true })

  function selectOption(optionId: number | string) {
    if (isChangingQuestion || !message.isTypingDone.value) return
    selectAnswer(optionId)
    if (currentQuestion.value?.type === 'Radio') void nextQuestion()
  }

  function handleCheckboxConfirm() {
    if (canConfirmCheckbox.value) void nextQuestion()
    else showToast({ title: '请至少选择一个选项', duration: 2000 })
  }

  async function nextQuestion() {
    if (isChangingQuestion) return
    isChangingQuestion = isThinking.value = true
    await pause(pauses.next)
    isChangingQuestion = false
    currentStep.value++
    if (!currentQuestion.value) return submitAnswers()
    await askQuestion()
    isThinking.value = false
  }

  function prevQuestion() {
    if (isChangingQuestion || !currentStep.value) return
    currentStep.value--
    isThinking.value = false
    void askQuestion()
  }

  /** True once the backend has these answers. */
  async function saveAnswers(answer: AnswersByQuestion) {
    if (savedAnswers?.answers === answer) return true
    try {
      const { token, ...target } = survey
      const reply = await waitWhileOpen(saveAnswer({ ...target, answer, startTime: startTime.value }, token))
      const id = hasSucceeded(reply) && reply.data?.answerId
      if (id) savedAnswers = { answers: answer, id }
      else showToast({ title: getErrorMessage(hasSucceeded(reply) ? null : reply, '保存答案失败') })
      return !!id
    } catch (error) {
      log('error', 'ai-quizzes', '保存答案失败:', error)
      showToast({ title: getErrorOrOfflineMessage(null, '保存答案失败') })
      return false
    }
  }

  /** The result of the saved answers, or how to tell the user that there is none. */
  async function evaluate(): Promise<{ result?: Result; showError?: () => void }> {
    waitingText.value = texts.evaluating
    try {
      const reply = await waitWhileOpen(options.evaluate(savedAnswers!.id))
      const result = hasSucceeded(reply) && reply.data ? options.parseResult(reply.data) : undefined
      const reason = hasSucceeded(reply) ? texts.noResult : getErrorMessage(reply, texts.refused)
      return result ? { result } : { showError: () => showToast({ title: reason }) }
    } catch (error) {
      log('error', 'ai-quizzes', '获取结果失败:', error)
      return { showError: () => options.handleError(error) }
    } finally {
      waitingText.value = ''
    }
  }

  /** Asked once more after a failure, it goes on where it had stopped. */
  async function submitAnswers() {
    const submittedAnswers = userAnswers.value
    canRetry.value = false
    isThinking.value = true
    await typeMessage(texts.sending)
    const isSaved = await saveAnswers(submittedAnswers)
    const { result, showError } = isSaved ? await evaluate() : {}

    // Who has begun anew meanwhile sees the result all the same, unless new answers would be lost by that.
    const isCurrent = submittedAnswers === userAnswers.value
    if (!isCurrent && (!result || hasAnswers.value)) return
    isThinking.value = false
    if (result) {
      userAnswers.value = submittedAnswers
      currentStep.value = questions.value.length
      return options.showResult(result)
    }
    showError?.()
    canRetry.value = true
    void typeMessage(isSaved ? '回答都收到了，只是结果还没有出来。' : '提交失败，请重试。你的回答都还在。')
  }

  /** Begins anew with the same questions. */
  function resetSelection() {
    clearMessage()
    clearAnswers()
    isChangingQuestion = isThinking.value = hasStartedAnswering.value = canRetry.value = false
    waitingText.value = ''
    void startIntroduction()
  }

  return reactive({
    ...message,
    ...answers,
    typeMessage,
    clearMessage,
    startTime,
    isThinking,
    hasStartedAnswering,
    waitingText,
    canRetry,
    startQuiz,
    selectOption,
    handleCheckboxConfirm,
    nextQuestion,
    prevQuestion,
    submitAnswers,
    resetSelection,
  })
}

export type Quiz = ReturnType<typeof useQuiz>
