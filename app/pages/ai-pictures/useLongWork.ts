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
 * Work of the agent that takes minutes, one at a time. Whoever waits for an answer keeps its `run` and asks `isCurrent`
 * when it comes: what belongs to a run that was given up, or to a page that is closed, changes nothing.
 */
export function useLongWork<Run extends object>(plan: ProgressPlan) {
  const page = usePage()!
  const askUser = useAskUser()
  const progress = useProgress(plan)
  const current = shallowRef<Run | null>(null)
  /** Why there is nothing to show; empty unless the last run has failed. */
  const generateErrorHint = ref('')

  /** A page that lies below another one says nothing. */
  const tell = (title: string, icon?: 'success') => void (page.isShown && showToast({ title, icon, duration: 2000 }))

  function begin(run: Run, since?: number): Run {
    generateErrorHint.value = ''
    progress.startProgress(since)
    return (current.value = run)
  }
  function end() {
    current.value = null
    progress.stopProgress()
  }
  onScopeDispose(end)

  function fail(reason: unknown) {
    end()
    generateErrorHint.value = formatPictureError(reason)
    tell(shortenForToast(generateErrorHint.value))
  }

  /** True when the user has given up what was under way, and it had not come to its end before the answer. */
  async function giveUp(question: Question): Promise<boolean> {
    const asked = current.value
    const isSure = await askUser({ icon: 'ri:error-warning-line', cancelText: '取消', ...question })
    if (!isSure || current.value !== asked) return false
    end()
    return true
  }

  return {
    progress,
    current,
    isGenerating: computed(() => !!current.value),
    isCurrent: (run: Run) => current.value === run,
    generateErrorHint,
    tell,
    begin,
    end,
    fail,
    giveUp,
  }
}
