import { ref } from 'vue'

/**
 * A picker that its host opens by calling `show` and that answers once it has slid away: with what `read` gave when it
 * was confirmed, else with a cancel.
 */
export function usePickerSheet<Value>(
  prepare: () => void,
  read: () => Value,
  { picked, cancelled }: { picked: (value: Value) => void; cancelled: () => void },
) {
  const open = ref(false)
  let answer: (() => void) | undefined

  function closed() {
    const due = answer
    answer = undefined
    due?.()
  }
  function leave(withAnswer: () => void) {
    if (!open.value) return
    open.value = false
    answer = withAnswer
  }

  return {
    open,
    closed,
    show() {
      // Opened again within those 300 ms, for another value: the last answer comes first.
      closed()
      prepare()
      open.value = true
    },
    close: () => leave(cancelled),
    confirm() {
      const value = read()
      leave(() => picked(value))
    },
  }
}
