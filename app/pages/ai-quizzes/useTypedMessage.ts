import { onScopeDispose, ref } from 'vue'
import { splitCharacters } from '../../data/general/characters'

const CHARACTER_DELAY_MS = 50
const MESSAGE_PAUSE_MS = 500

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
  let isClosed = false

  function pause(milliseconds: number): Promise<void> {
    clearTimeout(timer)
    return new Promise((resolve) => void (isClosed || (timer = setTimeout(resolve, milliseconds))))
  }

  /** Resolves a moment after the last character. Only a question waits for an answer. */
  async function typeMessage(text: string, { isQuestion = false } = {}): Promise<void> {
    const hasReducedMotion = matchMedia('(prefers-reduced-motion: reduce)').matches
    isTypingDone.value = false
    currentMessage.value = text
    displayMessage.value = ''
    for (const character of hasReducedMotion ? [text] : splitCharacters(text)) {
      displayMessage.value += character
      await pause(CHARACTER_DELAY_MS)
    }
    isTypingDone.value = isQuestion
    await pause(MESSAGE_PAUSE_MS)
  }

  function clearMessage(): void {
    clearTimeout(timer)
    isTypingDone.value = false
    currentMessage.value = displayMessage.value = ''
  }

  onScopeDispose(() => {
    isClosed = true
    clearTimeout(timer)
  })
  return { currentMessage, displayMessage, isTypingDone, typeMessage, pause, clearMessage }
}
