import { ref, shallowRef } from 'vue'
import type { ApiResponse } from '../services/reply'
import type { ResponseCache } from '../services/response-cache'
import { createQuestions, dataOf } from './newest-answer'

interface RecordOptions {
  /** What decides which record it is, such as an id. When it changes, the old one is gone. */
  choice?: () => unknown
  /** Shown at once, until the backend answers. */
  copy?: ResponseCache
  /** For a failure that does not explain itself. */
  failed?: string
}

/**
 * One thing that the backend tells: a pet, a balance, a plain list. Only the newest answer counts, and only for the
 * user who asked. `<LoadedContent :source="pet">` draws what there is until it comes and keeps it up to date.
 *
 *     const pet = useRecord(() => getPet(id.value), { choice: () => id.value })
 *
 * `ask` answers null while there is nothing to ask for.
 */
export function useRecord<Data>(
  ask: () => Promise<ApiResponse<Data>> | null,
  { choice, copy, failed }: RecordOptions = {},
) {
  /** Stays the same object until something in it has changed. */
  const data = shallowRef<Data | null>(null)
  /** There is something to show, from the backend or from the phone's copy. */
  const isKnown = ref(false)
  /** It is the phone's copy, and the backend has not answered yet. */
  const isStored = ref(false)
  const isLoading = ref(false)
  /** Why the record may be out of date. It stays until the record is not. */
  const trouble = ref('')
  /** The backend has none any more. */
  const isGone = ref(false)
  /** The backend could be reached, but gave none. */
  const isRefused = ref(false)
  /** What the user has changed since the newest question, whose answer may not know of it. */
  let changed: ((now: Data) => Data)[] = []
  /** Lets whoever asked last wait for a newer question instead. */
  let passOn: ((newer: Promise<boolean>) => void) | undefined

  const questions = createQuestions({ choice, startOver, forget: clear, failed })

  /** True when it is news. */
  function show(now: Data): boolean {
    const isNews = !isKnown.value || JSON.stringify(now) !== JSON.stringify(data.value)
    if (isNews) data.value = now
    isKnown.value = true
    return isNews
  }

  function keep(now: Data) {
    if (show(now)) copy?.set(now)
  }

  /** Shows the phone's copy, which others may have written since. */
  function recall() {
    const known = copy?.get<Data>()
    if (known !== undefined && known !== null && show(known)) isStored.value = true
  }

  function clear() {
    questions.drop()
    data.value = null
    trouble.value = ''
    isKnown.value = isStored.value = isLoading.value = isGone.value = isRefused.value = false
  }

  /** The old one leaves the screen when something can take its place. */
  function startOver() {
    isKnown.value = false
    trouble.value = ''
    void refresh()
  }

  /** True when the record came, or there is none to ask for; of several questions the newest tells. Never rejects. */
  function refresh(): Promise<boolean> {
    const passOnLast = passOn
    const answer = new Promise<boolean>((resolve) => {
      passOn = resolve
      void load().then(resolve)
    })
    passOnLast?.(answer)
    return answer
  }

  async function load(): Promise<boolean> {
    recall()
    changed = []
    isLoading.value = true
    const outcome = await questions.ask(async () => {
      const reply = ask()
      return reply && dataOf(await reply)
    })
    if (!outcome) return false
    const { answer } = outcome
    isLoading.value = false
    trouble.value = outcome.trouble
    isGone.value = outcome.isGone
    isRefused.value = outcome.isRefused
    if (outcome.isGone && isKnown.value) copy?.set(null)
    if (outcome.isGone || answer === null) isKnown.value = false
    if (answer === undefined || answer === null) {
      if (!isKnown.value) data.value = null
      return answer === null
    }
    isStored.value = false
    keep(changed.reduce<Data>((now, change) => change(now), answer))
    return true
  }

  /**
   * Shows what the user has changed and the backend has confirmed. What is made of the record as it is, such as a list
   * without one row, is given as a function: a newer answer may have more rows.
   */
  function change(changes: Partial<Data> | ((now: Data) => Partial<Data>)) {
    const apply = (now: Data) => ({ ...now, ...(typeof changes === 'function' ? changes(now) : changes) })
    changed.push(apply)
    if (isKnown.value) keep(apply(data.value!))
  }

  return { data, isKnown, isStored, isLoading, trouble, isGone, isRefused, recall, refresh, change, clear }
}
