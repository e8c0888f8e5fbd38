import { ref } from 'vue'
import { useIntervalWhileShown } from '../../composables/useAutoRefresh'
import { onShow } from '../../shell/page'

/** A stage of the work: its text stands from this many percent on. */
export type Stage = readonly [from: number, text: string]

export interface ProgressPlan {
  /** How long the work takes as a rule. */
  seconds: number
  /** Percent beyond which only the end of the work leads. */
  most: number
  stages: readonly Stage[]
}

/** What the clock says of work that was begun at `since`, in milliseconds since the epoch. */
export function getElapsedProgressInfo({ seconds, most }: Omit<ProgressPlan, 'stages'>, since: number) {
  const elapsed = Math.min(seconds, Math.max(0, Math.floor((Date.now() - since) / 1000)))
  return { progress: Math.floor(Math.min(most, (elapsed / seconds) * 100)), remainingTime: seconds - elapsed }
}

/**
 * Nobody says how far the agent is, so the progress goes by the clock: also where the phone slept or the app was closed
 * meanwhile.
 */
export function useProgress(plan: ProgressPlan) {
  const progress = ref(0)
  const progressText = ref('')
  /** Seconds. */
  const remainingTime = ref(plan.seconds)
  let since = 0

  const updateProgressText = () =>
    void (progressText.value = plan.stages.findLast(([from]) => from <= progress.value)![1])

  function update() {
    if (!since) return
    const now = getElapsedProgressInfo(plan, since)
    progress.value = now.progress
    remainingTime.value = now.remainingTime
    updateProgressText()
  }
  onShow(update)
  useIntervalWhileShown(1000, update)

  function startProgress(from = Date.now()) {
    since = from
    update()
  }
  const stopProgress = () => void (since = 0)

  /** The work is done: what is left of its steps, in percent, passes by quickly. */
  async function completeProgress(steps: number[], pause: number) {
    stopProgress()
    for (const step of steps.filter((one) => one > progress.value)) {
      progress.value = step
      remainingTime.value = Math.floor((100 - step) / 10)
      updateProgressText()
      await new Promise((done) => setTimeout(done, pause))
    }
  }

  return { stages: plan.stages, progress, progressText, remainingTime, startProgress, stopProgress, completeProgress }
}
export type Progress = ReturnType<typeof useProgress>
