import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { formatPictureError, shortenForToast } from '../../data/ai/picture'
import { showToast, useAskUser, type Question } from '../../shell/overlays'
import { usePage } from '../../shell/page'
import { useProgress, type ProgressPlan } from './useProgress'

export const CANCEL_QUESTION = {
  title: '确认取消',
  content: '确定要取消当前生成任务吗？',
  confirmText: '取消生成',
}

/**
 * State of a picture that the AI is making, which takes minutes. There is only one run at a time. After each reply,
 * check with `isCurrentRun(run)` whether the user has cancelled the run or left the page.
 */
export function usePictureGeneration<Run extends object>(plan: ProgressPlan) {
  const page = usePage()!
  const askUser = useAskUser()
  const progress = useProgress(plan)
  const currentRun = shallowRef<Run | null>(null)
  /** Error message of the last run, or "". */
  const generateErrorHint = ref('')

  /** Shows a toast, unless another page covers this one. */
  const showToastIfVisible = (title: string, icon?: 'success') =>
    void (page.isShown && showToast({ title, icon, duration: 2000 }))

  /** Shows the progress of a run from now on, or since `startTime` if it began earlier. */
  function startPictureRun(run: Run, startTime?: number): Run {
    generateErrorHint.value = ''
    progress.startProgress(startTime)
    return (currentRun.value = run)
  }
  function endPictureRun() {
    currentRun.value = null
    progress.stopProgress()
  }
  onScopeDispose(endPictureRun)

  function showFailure(reason: unknown) {
    endPictureRun()
    generateErrorHint.value = formatPictureError(reason)
    showToastIfVisible(shortenForToast(generateErrorHint.value))
  }

  /**
   * Asks the user whether to cancel the current run. Returns true if it was cancelled, and false if the user declined
   * or the run has ended in the meantime.
   */
  async function askToCancel(question: Question): Promise<boolean> {
    const previousRun = currentRun.value
    const isConfirmed = await askUser({ icon: 'ri:error-warning-line', cancelText: '取消', ...question })
    if (!isConfirmed || currentRun.value !== previousRun) return false
    endPictureRun()
    return true
  }

  return {
    progress,
    currentRun,
    isGenerating: computed(() => !!currentRun.value),
    isCurrentRun: (run: Run) => currentRun.value === run,
    generateErrorHint,
    showToastIfVisible,
    startPictureRun,
    endPictureRun,
    showFailure,
    askToCancel,
  }
}
