import { computed, ref, watch } from 'vue'

interface Picker<Value> {
  /** What the host gives to start from. */
  value: () => unknown
  /** Turns the wheels to it. */
  prepare: () => void
  /** What the wheels stand at. */
  read: () => Value
  emit: {
    (event: 'confirm', value: Value): void
    (event: 'input', value: Value): void
    (event: 'cancel'): void
  }
}

/** A picker that its host opens by calling `show`, and that answers once it has slid away. */
export function usePickerSheet<Value>({ value, prepare, read, emit }: Picker<Value>) {
  const open = ref(false)
  let answer: (() => void) | undefined

  watch(value, () => open.value && prepare())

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

  function show() {
    // Opened again before the last answer was given, perhaps for another value: that one comes first.
    closed()
    prepare()
    open.value = true
  }
  const close = () => leave(() => emit('cancel'))
  function confirm() {
    const picked = read()
    leave(() => {
      emit('confirm', picked)
      emit('input', picked)
    })
  }

  return {
    methods: { show, close, confirm },
    /** For the `BottomSheet` that the wheels lie on. */
    sheet: computed(() => ({
      open: open.value,
      cancelText: '取消',
      confirmText: '确定',
      onCancel: close,
      onConfirm: confirm,
      onClosed: closed,
    })),
  }
}
