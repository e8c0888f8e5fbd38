import { reactive, ref } from 'vue'
import { getErrorOrOfflineMessage } from '../../composables/send-or-show-error'
import { saveAnswer, type AnswersByQuestion, type SurveyQuestion } from '../../data/ai/survey'
import { getErrorMessage, hasSucceeded, type ApiResponse } from '../../services/reply'
import { showToast } from '../../shell/overlays'
import { log } from '../../shell/log'
import { useAnswers } from './useAnswers'
import { useTypedMessage } from './useTypedMessage'
import { useWhileOpen } from './useWhileOpen'

interface QuizScript<Told, Result extends object> {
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
    nothing: string
  }
  /** Asks what follows from the answers. */
  evaluate: (answerId: number | string) => Promise<ApiResponse<Told>>
  /** The result in what was told, if there is one. */
  read: (told: Told) => Result | undefined
  show: (result: Result) => void
  /** Nobody could say what follows. */
  fail: (failure: unknown) => void
}

/** A conversation in which one question follows the other, up to the result. */
export function useQuiz<Told, Result extends object>(script: QuizScript<Told, Result>) {
  const { survey, pauses, texts } = script
  const { typeMessage, pause, silence, ...message } = useTypedMessage()
  const { begin: beginAnswers, choose, forgetAnswers, ...answers } = useAnswers(survey.projectId)
  const { questions, currentStep, currentQuestion, userAnswers, hasAnswers, canConfirmCheckbox } = answers
  const whileOpen = useWhileOpen()

  /** The assistant considers what was answered, or what comes of it. */
  const isThinking = ref(false)
  /** The first question has been asked. */
  const hasStartedAnswering = ref(false)
  /** Shown while the answers are thought about. */
  const waitingFor = ref('')
  /** There is no result yet, and the user can ask for it once more. */
  const needsRetry = ref(false)
  /** Milliseconds since the epoch. */
  const startTime = ref(0)
  /** The answers that the backend has, and its name for them. */
  let saved: { answers: AnswersByQuestion; id: number | string } | undefined
  /** An answer was just given: a second tap belongs to the same question. */
  let isMovingOn = false

  /** The questions have come. */
  function begin(asked: SurveyQuestion[]) {
    beginAnswers(asked)
    startTime.value = Date.now()
    // When the app ended, all may have been answered already.
    void (currentQuestion.value ? startIntroduction() : submitAnswers())
  }

  async function startIntroduction() {
    await pause(pauses.greeting)
    await typeMessage(script.greeting())
    await pause(pauses.first)
    await askQuestion()
    hasStartedAnswering.value = true
  }

  const askQuestion = () => typeMessage(currentQuestion.value?.title ?? '', { isQuestion: true })

  function selectOption(optionId: number | string) {
    if (isMovingOn || !message.isTypingDone.value) return
    choose(optionId)
    if (currentQuestion.value?.type === 'Radio') void nextQuestion()
  }

  function handleCheckboxConfirm() {
    if (canConfirmCheckbox.value) void nextQuestion()
    else showToast({ title: '请至少选择一个选项', duration: 2000 })
  }

  async function nextQuestion() {
    if (isMovingOn) return
    isMovingOn = isThinking.value = true
    await pause(pauses.next)
    isMovingOn = false
    currentStep.value++
    if (!currentQuestion.value) return submitAnswers()
    await askQuestion()
    isThinking.value = false
  }

  function prevQuestion() {
    if (isMovingOn || !currentStep.value) return
    currentStep.value--
    isThinking.value = false
    void askQuestion()
  }

  /** True once the backend has these answers. */
  async function save(answer: AnswersByQuestion) {
    if (saved?.answers === answer) return true
    try {
      const { token, ...where } = survey
      const reply = await whileOpen(saveAnswer({ ...where, answer, startTime: startTime.value }, token))
      const id = hasSucceeded(reply) && reply.data?.answerId
      if (id) saved = { answers: answer, id }
      else showToast({ title: getErrorMessage(hasSucceeded(reply) ? null : reply, '保存答案失败') })
      return !!id
    } catch (failure) {
      log('error', 'ai-quizzes', '保存答案失败:', failure)
      showToast({ title: getErrorOrOfflineMessage(null, '保存答案失败') })
      return false
    }
  }

  /** The result of the saved answers, or how to tell the user that there is none. */
  async function evaluate(): Promise<{ result?: Result; complain?: () => void }> {
    waitingFor.value = texts.evaluating
    try {
      const reply = await whileOpen(script.evaluate(saved!.id))
      const result = hasSucceeded(reply) && reply.data ? script.read(reply.data) : undefined
      const reason = hasSucceeded(reply) ? texts.nothing : getErrorMessage(reply, texts.refused)
      return result ? { result } : { complain: () => showToast({ title: reason }) }
    } catch (failure) {
      log('error', 'ai-quizzes', '获取结果失败:', failure)
      return { complain: () => script.fail(failure) }
    } finally {
      waitingFor.value = ''
    }
  }

  /** Asked once more after a failure, it goes on where it had stopped. */
  async function submitAnswers() {
    const sent = userAnswers.value
    needsRetry.value = false
    isThinking.value = true
    await typeMessage(texts.sending)
    const isSaved = await save(sent)
    const { result, complain } = isSaved ? await evaluate() : {}

    // Who has begun anew meanwhile sees the result all the same, unless new answers would be lost by that.
    const isCurrent = sent === userAnswers.value
    if (!isCurrent && (!result || hasAnswers.value)) return
    isThinking.value = false
    if (result) {
      userAnswers.value = sent
      currentStep.value = questions.value.length
      return script.show(result)
    }
    complain?.()
    needsRetry.value = true
    void typeMessage(isSaved ? '回答都收到了，只是结果还没有出来。' : '提交失败，请重试。你的回答都还在。')
  }

  /** Begins anew with the same questions. */
  function resetSelection() {
    silence()
    forgetAnswers()
    isMovingOn = isThinking.value = hasStartedAnswering.value = needsRetry.value = false
    waitingFor.value = ''
    void startIntroduction()
  }

  return reactive({
    ...message,
    ...answers,
    typeMessage,
    silence,
    startTime,
    isThinking,
    hasStartedAnswering,
    waitingFor,
    needsRetry,
    begin,
    selectOption,
    handleCheckboxConfirm,
    nextQuestion,
    prevQuestion,
    submitAnswers,
    resetSelection,
  })
}

export type Quiz = ReturnType<typeof useQuiz>
