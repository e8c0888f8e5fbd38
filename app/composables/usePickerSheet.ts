import { computed, ref, watch } from 'vue'

interface PickerOptions<Value> {
  /** Returns the value that the parent component has set. */
  getParentValue: () => unknown
  /** Scrolls the wheels of the picker to the value that `getParentValue` returns. */
  resetWheels: () => void
  /** Returns the value to which the user has scrolled the wheels. */
  getChosenValue: () => Value
  emit: {
    (event: 'confirm', value: Value): void
    (event: 'input', value: Value): void
    (event: 'cancel'): void
  }
}

/** Opens and closes the sheet of a picker. The events are emitted only when the sheet has slid away. */
export function usePickerSheet<Value>({ getParentValue, resetWheels, getChosenValue, emit }: PickerOptions<Value>) {
  const isOpen = ref(false)
  let emitResult: (() => void) | undefined

  watch(getParentValue, () => isOpen.value && resetWheels())

  function emitPendingResult() {
    const emitPending = emitResult
    emitResult = undefined
    emitPending?.()
  }
  function closeSheetThenEmit(emitAfterwards: () => void) {
    if (!isOpen.value) return
    isOpen.value = false
    emitResult = emitAfterwards
  }

  function openSheet() {
    // If the sheet is opened again while it slides away, the parent must get the last result first.
    emitPendingResult()
    resetWheels()
    isOpen.value = true
  }
  const cancelChoice = () => closeSheetThenEmit(() => emit('cancel'))
  function confirmChoice() {
    const pickedValue = getChosenValue()
    function emitPickedValue() {
      emit('confirm', pickedValue)
      emit('input', pickedValue)
    }
    closeSheetThenEmit(emitPickedValue)
  }

  return {
    methods: { show: openSheet, close: cancelChoice, confirm: confirmChoice },
    /** Props and event handlers for the `BottomSheet` that contains the wheels. */
    sheet: computed(() => ({
      open: isOpen.value,
      cancelText: '取消',
      confirmText: '确定',
      onCancel: cancelChoice,
      onConfirm: confirmChoice,
      onClosed: emitPendingResult,
    })),
  }
}
