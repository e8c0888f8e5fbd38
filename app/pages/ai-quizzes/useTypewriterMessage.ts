import { onScopeDispose, ref } from 'vue'
import { splitCharacters } from '../../data/general/characters'

const CHARACTER_DELAY_MS = 50
const MESSAGE_PAUSE_MS = 500

/**
 * Shows the messages of the assistant character by character. Write a conversation as a sequence: `await
 * typeMessage(…)`, `await pause(…)`, and so on. A new message or pause cancels the previous one. Its promise never
 * settles, so the code after it does not run.
 */
export function useTypewriterMessage() {
  /** The complete text, and the part that has appeared so far. */
  const currentMessage = ref('')
  const displayMessage = ref('')
  /** Whether the last message was a question and is complete, so that the user can answer. */
  const isTypingDone = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  let isClosed = false

  function pause(milliseconds: number): Promise<void> {
    clearTimeout(timer)
    return new Promise((resolve) => void (isClosed || (timer = setTimeout(resolve, milliseconds))))
  }

  /** Types a message and resolves shortly after the last character. With `isQuestion`, the user can answer then. */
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

  function stopTyping() {
    isClosed = true
    clearTimeout(timer)
  }
  onScopeDispose(stopTyping)
  return { currentMessage, displayMessage, isTypingDone, typeMessage, pause, clearMessage }
}
