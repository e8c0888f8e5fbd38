import { EventSourceParserStream } from 'eventsource-parser/stream'

export interface Turn {
  role: 'system' | 'user' | 'assistant'
  content: string
}

/** ms for the first sentence, and for the whole answer. */
const PATIENCE = { first: 5000, whole: 30_000 }
/** ms for which a service that had nothing to say to somebody is left alone by them: others may not be concerned. */
const REST = 60_000
/** A few sentences. */
const MOST_TOKENS = 300
/** Characters of an answer, and of one event: more comes only from a service that doesn't obey. */
const LONGEST = { answer: 1000, event: 100_000 }

const SENTENCE = /^[^]*?(?:[。！？!?…\n]+|\.(?=\s))/
/** Some models think aloud first. */
const THOUGHTS = /^<think>[^]*?<\/think>\s*/
const isThinking = (text: string) => /^<(?:t|$)/.test(text)

/**
 * A language model that can speak in a companion's place: whatever service has the usual interface for chat completions.
 * Without an address there is none.
 */
export function languageModel() {
  const { COMPANION_SERVICE_URL: url, COMPANION_SERVICE_MODEL: model, COMPANION_SERVICE_KEY: key } = process.env
  /** By user. */
  const restsUntil = new Map<number, number>()

  /** Fails when it refuses, is slow, breaks off, or says something else than sentences. */
  async function* ask(messages: Turn[], signal: AbortSignal) {
    const impatience = new AbortController()
    const first = setTimeout(() => impatience.abort(new Error('says nothing')), PATIENCE.first)
    const whole = setTimeout(() => impatience.abort(new Error('takes too long')), PATIENCE.whole)
    try {
      const response = await fetch(`${url!.replace(/\/$/, '')}/chat/completions`, {
        method: 'POST',
        headers: { 'content-type': 'application/json', ...(key && { authorization: `Bearer ${key}` }) },
        // Nothing else: some services refuse what they don't know.
        body: JSON.stringify({ model, messages, stream: true, max_tokens: MOST_TOKENS }),
        signal: AbortSignal.any([signal, impatience.signal]),
      })
      const form = response.headers.get('content-type')
      if (!response.ok || !form?.startsWith('text/event-stream')) throw new Error(`answers ${response.status}, ${form}`)
      const events = response
        .body!.pipeThrough(new TextDecoderStream())
        .pipeThrough(new EventSourceParserStream({ maxBufferSize: LONGEST.event }))
      let text = ''
      let said = 0
      let ending: string | undefined
      for await (const { data } of events) {
        if (data === '[DONE]') {
          ending ??= 'stop'
          break
        }
        const { choices } = JSON.parse(data)
        if (!Array.isArray(choices)) throw new Error('sends something else')
        const [choice] = choices
        const piece: unknown = choice?.delta?.content
        if (typeof piece === 'string') text += piece
        ending = choice?.finish_reason ?? ending
        if (!said) text = text.trimStart().replace(THOUGHTS, '')
        if (!said && isThinking(text)) continue
        let sentence: string | undefined
        while (said < LONGEST.answer && (sentence = SENTENCE.exec(text)?.[0])) {
          clearTimeout(first)
          text = text.slice(sentence.length)
          said += sentence.length
          yield sentence
        }
        if (said + text.length > LONGEST.answer) throw new Error('talks without end')
      }
      if (ending !== 'stop') throw new Error(`ends with ${ending}`)
      if (text.trim() && (said || !isThinking(text))) yield text
    } finally {
      clearTimeout(first)
      clearTimeout(whole)
      impatience.abort()
    }
  }

  return {
    isReady: (userId: number) => !!url && Date.now() >= (restsUntil.get(userId) ?? 0),

    /** Says an answer sentence by sentence. When it fails, what it has said until then is all. */
    async *sentences(userId: number, messages: Turn[], signal: AbortSignal) {
      let hasSpoken = false
      try {
        for await (const sentence of ask(messages, signal)) {
          hasSpoken = true
          yield sentence
        }
      } catch (error) {
        const { message, cause } = error as Error & { cause?: { code?: string } }
        if (!signal.aborted) console.error('The language model fails:', message, cause?.code ?? '')
      }
      if (!hasSpoken && !signal.aborted) restsUntil.set(userId, Date.now() + REST)
    },
  }
}
