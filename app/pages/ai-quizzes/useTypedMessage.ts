import { onScopeDispose, ref } from 'vue'
import { splitCharacters } from '../../data/general/characters'

const PER_CHARACTER = 50
const AFTER_MESSAGE = 500

/**
 * What the assistant says, character by character. A conversation reads like a script: `await typeMessage(…)`, then
 * `await pause(…)`, then what follows. Only the newest line of the script goes on: a message or a pause that begins
 * anywhere ends the one that runs, and what was to follow that one never does.
 */
export function useTypedMessage() {
  /** The whole text, and as much of it as has been said. */
  const currentMessage = ref('')
  const displayMessage = ref('')
  /** A question has been asked to its end. */
  const isTypingDone = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  let isOver = false

  function pause(milliseconds: number): Promise<void> {
    clearTimeout(timer)
    return new Promise((goOn) => void (isOver || (timer = setTimeout(goOn, milliseconds))))
  }

  /** Resolves a moment after the last character. Only a question waits for an answer. */
  async function typeMessage(text: string, { isQuestion = false } = {}): Promise<void> {
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
    isTypingDone.value = false
    currentMessage.value = text
    displayMessage.value = ''
    for (const character of isCalm ? [text] : splitCharacters(text)) {
      displayMessage.value += character
      await pause(PER_CHARACTER)
    }
    isTypingDone.value = isQuestion
    await pause(AFTER_MESSAGE)
  }

  function silence(): void {
    clearTimeout(timer)
    isTypingDone.value = false
    currentMessage.value = displayMessage.value = ''
  }

  onScopeDispose(() => {
    isOver = true
    clearTimeout(timer)
  })
  return { currentMessage, displayMessage, isTypingDone, typeMessage, pause, silence }
}
