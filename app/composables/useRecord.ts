import { ref, shallowRef } from 'vue'
import type { ApiResponse } from '../services/reply'
import type { StoredCopy } from '../services/stored-copy'
import { createQuestions, dataOf } from './newest-answer'

interface RecordOptions {
  /** What decides which record it is, such as an id. When it changes, the old one is gone. */
  choice?: () => unknown
  /** Shown at once, until the backend answers. */
  copy?: StoredCopy
  /** For a failure that does not explain itself. */
  failed?: string
}

/**
 * One thing that the backend tells: a pet, a balance, a plain list. Only the newest answer counts, and only for the
 * user who asked. `<LoadedContent :source="pet">` draws what there is until it comes and keeps it up to date.
 *
 *     const pet = useRecord(() => getPet(id.value), { choice: () => id.value })
 */
export function useRecord<Data>(ask: () => Promise<ApiResponse<Data>>, { choice, copy, failed }: RecordOptions = {}) {
  const data = shallowRef<Data | null>(null)
  /** There is something to show, from the backend or from the phone's copy. */
  const isKnown = ref(false)
  const isLoading = ref(false)
  /** Why the record may be out of date. It stays until the record is not. */
  const trouble = ref('')
  /** The backend has none any more. */
  const isGone = ref(false)
  /** What the user has changed since the newest question, whose answer may not know of it. */
  let changed: Partial<Data> | null = null

  const questions = createQuestions({ choice, startOver, forget: clear, failed })

  function show(now: Data) {
    data.value = now
    isKnown.value = true
  }

  function clear() {
    questions.drop()
    data.value = null
    trouble.value = ''
    isKnown.value = isLoading.value = isGone.value = false
  }

  /** The old one leaves the screen when something can take its place. */
  function startOver() {
    isKnown.value = false
    trouble.value = ''
    void refresh()
  }

  /** True when the record came. Never rejects. */
  async function refresh(): Promise<boolean> {
    // Others may have written it since.
    const known = copy?.get<Data>()
    if (known !== undefined && known !== null) show(known)
    changed = null
    isLoading.value = true
    const outcome = await questions.ask(async () => dataOf(await ask()))
    if (!outcome) return false
    isLoading.value = false
    trouble.value = outcome.trouble
    isGone.value = outcome.isGone
    if (outcome.isGone) {
      isKnown.value = false
      copy?.set(null)
    }
    if (outcome.answer === undefined) {
      if (!isKnown.value) data.value = null
      return false
    }
    show(changed ? { ...outcome.answer, ...(changed as Partial<Data>) } : outcome.answer)
    copy?.set(data.value!)
    return true
  }

  /** Shows what the user has changed and the backend has confirmed. */
  function change(changes: Partial<Data>) {
    changed = { ...changed, ...changes }
    if (!isKnown.value) return
    show({ ...data.value!, ...changes })
    copy?.set(data.value!)
  }

  return { data, isKnown, isLoading, trouble, isGone, refresh, change, clear }
}
