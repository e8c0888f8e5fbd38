import { reactive, ref } from 'vue'
import { saveAnswer, type GivenAnswers, type SurveyQuestion } from '../../data/ai/survey'
import { messageOf, succeeded } from '../../services/reply'
import { showToast } from '../../shell/overlays'
import { log } from '../../shell/log'
import { useAnswers } from './useAnswers'
import { useTypedMessage } from './useTypedMessage'
import { useWhileOpen } from './useWhileOpen'

interface QuizScript<Result extends object> {
  /** Where the answers go. */
  survey: () => { projectId: string; token: string; agent?: string }
  greeting: () => string
  /** Milliseconds before the greeting, between it and the first question, and between an answer and what follows. */
  pauses: { greeting: number; first: number; next: number }
  /** What is said while the answers are on their way, and shown while they are thought about. */
  texts: { sending: string; evaluating: string }
  /** What follows from the answers. Undefined when nobody could tell; the user then knows why. */
  evaluate: (answerId: number | string) => Promise<Result | undefined>
  show: (result: Result) => void
}

/** A conversation in which one question follows the other, up to the result. */
export function useQuiz<Result extends object>({
  survey,
  greeting,
  pauses,
  texts,
  evaluate,
  show,
}: QuizScript<Result>) {
  const { typeMessage, pause, silence, ...message } = useTypedMessage()
  const { choose, forgetAnswers, ...answers } = useAnswers()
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
  let saved: { answers: GivenAnswers; id: number | string } | undefined
  /** An answer was just given: a second tap belongs to the same question. */
  let isMovingOn = false

  /** The questions have come. */
  function begin(asked: SurveyQuestion[]) {
    questions.value = asked
    currentStep.value = 0
    startTime.value = Date.now()
    void startIntroduction()
  }

  async function startIntroduction() {
    await pause(pauses.greeting)
    await typeMessage(greeting())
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
    void askQuestion()
  }

  /** True once the backend has these answers. */
  async function save(answer: GivenAnswers) {
    if (saved?.answers === answer) return true
    try {
      const { token, ...where } = survey()
      const reply = await whileOpen(saveAnswer({ ...where, answer, startTime: startTime.value }, token))
      const id = succeeded(reply) && reply.data?.answerId
      if (id) saved = { answers: answer, id }
      else showToast({ title: messageOf(succeeded(reply) ? null : reply, '保存答案失败') })
      return !!id
    } catch (failure) {
      log('error', 'ai-quizzes', '保存答案失败:', failure)
      showToast({ title: '保存答案失败' })
      return false
    }
  }

  async function think() {
    waitingFor.value = texts.evaluating
    const result = await evaluate(saved!.id)
    waitingFor.value = ''
    return result
  }

  /** Asked once more after a failure, it goes on where it had stopped. */
  async function submitAnswers() {
    const sent = userAnswers.value
    needsRetry.value = false
    isThinking.value = true
    await typeMessage(texts.sending)
    const isSaved = await save(sent)
    const result = isSaved ? await think() : undefined

    // Who has begun anew meanwhile sees the result all the same, unless new answers would be lost by that.
    const isCurrent = sent === userAnswers.value
    if (!isCurrent && (!result || hasAnswers.value)) return
    isThinking.value = false
    if (result) {
      currentStep.value = questions.value.length
      return show(result)
    }
    needsRetry.value = true
    void typeMessage(isSaved ? '回答都收到了，只是结果还没有出来。' : '提交失败，请重试。你的回答都还在。')
  }

  /** Begins anew with the same questions. */
  function resetSelection() {
    silence()
    forgetAnswers()
    isMovingOn = isThinking.value = hasStartedAnswering.value = needsRetry.value = false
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
