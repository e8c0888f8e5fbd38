import { EventSourceParserStream } from 'eventsource-parser/stream'

export interface ModelMessage {
  role: 'system' | 'user' | 'assistant'
  content: string
}

/** Maximum time for the first sentence and for the whole answer, in milliseconds. */
const TIMEOUT_MS = { firstSentence: 5000, answer: 30_000 }
/**
 * Milliseconds without requests for a user after the service has failed to answer them. Other users are not affected,
 * because the reason may be this user's message.
 */
const PAUSE_AFTER_FAILURE_MS = 60_000
/** Enough for a few sentences. */
const MAX_TOKENS = 300
/**
 * Maximum number of characters in an answer, and in one event of the stream. Only a service that ignores `max_tokens`
 * sends more.
 */
const MAX_LENGTH = { answer: 1000, event: 100_000 }

const SENTENCE_PATTERN = /^[^]*?(?:[。！？!?…\n]+|\.(?=\s))/
/** Some models begin their answer with their reasoning, which users must not see. */
const REASONING_PATTERN = /^<think>[^]*?<\/think>\s*/
const startsWithReasoning = (text: string) => /^<(?:t|$)/.test(text)

/**
 * Connects to a language model that can write the answers of companions. It works with any service that has the usual
 * interface for chat completions. Without `COMPANION_SERVICE_URL` it is never ready.
 */
export function createLanguageModel() {
  const { COMPANION_SERVICE_URL: url, COMPANION_SERVICE_MODEL: model, COMPANION_SERVICE_KEY: key } = process.env
  /** For each user id, the time until which no requests are sent to the service. */
  const pausedUntil = new Map<number, number>()

  /**
   * Requests an answer and yields it sentence by sentence. Throws if the service refuses, is too slow, stops in the
   * middle or sends another format.
   */
  async function* streamSentences(messages: ModelMessage[], signal: AbortSignal) {
    const timeoutController = new AbortController()
    const firstSentenceTimer = setTimeout(
      () => timeoutController.abort(new Error('says nothing')),
      TIMEOUT_MS.firstSentence,
    )
    const answerTimer = setTimeout(() => timeoutController.abort(new Error('takes too long')), TIMEOUT_MS.answer)
    try {
      const response = await fetch(`${url!.replace(/\/$/, '')}/chat/completions`, {
        method: 'POST',
        headers: { 'content-type': 'application/json', ...(key && { authorization: `Bearer ${key}` }) },
        // Contains only the most usual fields, because some services refuse unknown ones.
        body: JSON.stringify({ model, messages, stream: true, max_tokens: MAX_TOKENS }),
        signal: AbortSignal.any([signal, timeoutController.signal]),
      })
      const contentType = response.headers.get('content-type')
      if (!response.ok || !contentType?.startsWith('text/event-stream'))
        throw new Error(`answers ${response.status}, ${contentType}`)
      const events = response
        .body!.pipeThrough(new TextDecoderStream())
        .pipeThrough(new EventSourceParserStream({ maxBufferSize: MAX_LENGTH.event }))
      let text = ''
      let sentLength = 0
      let finishReason: string | undefined
      for await (const { data } of events) {
        if (data === '[DONE]') {
          finishReason ??= 'stop'
          break
        }
        const { choices } = JSON.parse(data)
        if (!Array.isArray(choices)) throw new Error('sends something else')
        const [choice] = choices
        const piece: unknown = choice?.delta?.content
        if (typeof piece === 'string') text += piece
        finishReason = choice?.finish_reason ?? finishReason
        if (!sentLength) text = text.trimStart().replace(REASONING_PATTERN, '')
        if (!sentLength && startsWithReasoning(text)) continue
        let sentence: string | undefined
        while (sentLength < MAX_LENGTH.answer && (sentence = SENTENCE_PATTERN.exec(text)?.[0])) {
          clearTimeout(firstSentenceTimer)
          text = text.slice(sentence.length)
          sentLength += sentence.length
          yield sentence
        }
        if (sentLength + text.length > MAX_LENGTH.answer) throw new Error('talks without end')
      }
      if (finishReason !== 'stop') throw new Error(`ends with ${finishReason}`)
      if (text.trim() && (sentLength || !startsWithReasoning(text))) yield text
    } finally {
      clearTimeout(firstSentenceTimer)
      clearTimeout(answerTimer)
      timeoutController.abort()
    }
  }

  return {
    /** Whether a service is set up, and requests of this user aren't paused after a failure. */
    isReadyForUser: (userId: number) => !!url && Date.now() >= (pausedUntil.get(userId) ?? 0),

    /**
     * Yields an answer sentence by sentence. If the service fails, the error is logged and the answer ends after the
     * last complete sentence.
     */
    async *generateSentences(userId: number, messages: ModelMessage[], signal: AbortSignal) {
      let hasAnswered = false
      try {
        for await (const sentence of streamSentences(messages, signal)) {
          hasAnswered = true
          yield sentence
        }
      } catch (error) {
        const { message, cause } = error as Error & { cause?: { code?: string } }
        if (!signal.aborted) console.error('The language model fails:', message, cause?.code ?? '')
      }
      if (!hasAnswered && !signal.aborted) pausedUntil.set(userId, Date.now() + PAUSE_AFTER_FAILURE_MS)
    },
  }
}
