import { reactive, ref } from 'vue'
import { getErrorOrOfflineMessage } from '../../composables/send-or-show-error'
import { saveAnswer, type AnswersByQuestion, type SurveyQuestion } from '../../data/ai/survey'
import { getErrorMessage, hasSucceeded, type ApiResponse } from '../../services/reply'
import { showToast } from '../../shell/overlays'
import { log } from '../../shell/log'
import { useAnswers } from './useAnswers'
import { useTypewriterMessage } from './useTypewriterMessage'
import { useWaitWhilePageIsOpen } from './useWaitWhilePageIsOpen'

interface QuizOptions<Evaluation, Result extends object> {
  /** The survey for which the answers are saved. */
  survey: { projectId: string; token?: string; agent?: string }
  getGreeting: () => string
  /** Milliseconds before the greeting, between the greeting and the first question, and after each answer. */
  pauses: { greeting: number; first: number; next: number }
  texts: {
    /** The assistant types this text while the answers are being saved. */
    sending: string
    /** Shown while the result is loading. */
    evaluating: string
    /** Error message if the backend refuses a request without a reason. */
    refused: string
    /** Error message if the reply contains no result. */
    noResult: string
  }
  /** Requests the result for the saved answers. */
  requestResult: (answerId: number | string) => Promise<ApiResponse<Evaluation>>
  /** Returns the result from the reply of `requestResult`, or undefined if it contains none. */
  parseResult: (evaluation: Evaluation) => Result | undefined
  showResult: (result: Result) => void
  /** Called when the request for the result fails. */
  showResultError: (error: unknown) => void
}

/**
 * A quiz in the form of a chat: the assistant greets the user, asks one question after the other, saves the answers and
 * shows the result.
 */
export function useQuiz<Evaluation, Result extends object>(options: QuizOptions<Evaluation, Result>) {
  const { survey, pauses, texts } = options
  const { typeMessage, pause, clearMessage, ...message } = useTypewriterMessage()
  const { setQuestionsAndLoadDraft, selectAnswer, clearAnswers, ...answers } = useAnswers(survey.projectId)
  const { questions, currentStep, currentQuestion, userAnswers, hasAnswers, canConfirmCheckbox } = answers
  const waitWhilePageIsOpen = useWaitWhilePageIsOpen()

  /** Whether the assistant looks thoughtful, because it is preparing the next question or waiting for the result. */
  const isThinking = ref(false)
  /** Whether the first question was asked. */
  const hasStartedAnswering = ref(false)
  /** Text of the loading indicator during the evaluation, or "". */
  const waitingText = ref('')
  /** Whether the result couldn't be loaded and the user can try again. */
  const canRetry = ref(false)
  /** When the user started the quiz, in milliseconds since the epoch. */
  const startTime = ref(0)
  /** The last answers that the backend has saved, and their id. */
  let savedAnswers: { answers: AnswersByQuestion; id: number | string } | undefined
  /** True for a moment after an answer. A second tap would still belong to the same question and is ignored. */
  let isChangingQuestion = false

  /** Starts the quiz with the questions that were loaded. */
  function startQuiz(newQuestions: SurveyQuestion[]) {
    setQuestionsAndLoadDraft(newQuestions)
    startTime.value = Date.now()
    // The answers may be complete if the app was closed before they were sent.
    void (currentQuestion.value ? startIntroduction() : submitAnswers())
  }

  /** Greets the user and asks the first question. */
  async function startIntroduction() {
    await pause(pauses.greeting)
    await typeMessage(options.getGreeting())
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

  /** Saves the answers, unless they are already saved. Returns whether the backend has them. */
  async function saveAnswers(answer: AnswersByQuestion) {
    if (savedAnswers?.answers === answer) return true
    try {
      const { token, ...target } = survey
      const reply = await waitWhilePageIsOpen(saveAnswer({ ...target, answer, startTime: startTime.value }, token))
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

  /** Loads the result for the saved answers. If that fails, returns a function that shows the error to the user. */
  async function loadResult(): Promise<{ result?: Result; showError?: () => void }> {
    waitingText.value = texts.evaluating
    try {
      const reply = await waitWhilePageIsOpen(options.requestResult(savedAnswers!.id))
      const result = hasSucceeded(reply) && reply.data ? options.parseResult(reply.data) : undefined
      const reason = hasSucceeded(reply) ? texts.noResult : getErrorMessage(reply, texts.refused)
      return result ? { result } : { showError: () => showToast({ title: reason }) }
    } catch (error) {
      log('error', 'ai-quizzes', '获取结果失败:', error)
      return { showError: () => options.showResultError(error) }
    } finally {
      waitingText.value = ''
    }
  }

  /** Saves the answers and shows the result. After an error, the next call only repeats the steps that have failed. */
  async function submitAnswers() {
    const submittedAnswers = userAnswers.value
    canRetry.value = false
    isThinking.value = true
    await typeMessage(texts.sending)
    const isSaved = await saveAnswers(submittedAnswers)
    const { result, showError } = isSaved ? await loadResult() : {}

    // The user may have restarted the quiz in the meantime. The result is still shown, unless that would remove new
    // answers.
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

  /** Restarts the quiz with the same questions. */
  function restartQuiz() {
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
    restartQuiz,
  })
}

export type Quiz = ReturnType<typeof useQuiz>
