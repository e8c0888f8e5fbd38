import { ref } from 'vue'
import { useIntervalWhileShown } from '../../composables/useAutoRefresh'
import { onShow } from '../../shell/page'

/** A stage of the work. Its text is shown from this percentage on. */
export type Stage = readonly [from: number, text: string]

export interface ProgressPlan {
  /** How long the AI usually takes, in seconds. */
  seconds: number
  /** The estimated progress stops at this percentage until the work has really ended. */
  maxPercent: number
  stages: readonly Stage[]
}

/** Estimates the progress from the time that has passed. `startTime` is in milliseconds since the epoch. */
export function getElapsedProgressInfo({ seconds, maxPercent }: Omit<ProgressPlan, 'stages'>, startTime: number) {
  const elapsed = Math.min(seconds, Math.max(0, Math.floor((Date.now() - startTime) / 1000)))
  return { progress: Math.floor(Math.min(maxPercent, (elapsed / seconds) * 100)), remainingTime: seconds - elapsed }
}

/**
 * Estimates the progress of the AI from the time since its start, because the backend doesn't report any progress. So
 * the value is still correct when the user has closed the app or locked the phone for a while.
 */
export function useProgress(plan: ProgressPlan) {
  const progress = ref(0)
  const progressText = ref('')
  /** Estimated remaining time in seconds. */
  const remainingTime = ref(plan.seconds)
  let startTime = 0

  const updateProgressText = () =>
    void (progressText.value = plan.stages.findLast(([from]) => from <= progress.value)![1])

  function updateProgress() {
    if (!startTime) return
    const info = getElapsedProgressInfo(plan, startTime)
    progress.value = info.progress
    remainingTime.value = info.remainingTime
    updateProgressText()
  }
  onShow(updateProgress)
  useIntervalWhileShown(1000, updateProgress)

  function startProgress(time = Date.now()) {
    startTime = time
    updateProgress()
  }
  const stopProgress = () => void (startTime = 0)

  /** Shows the last percentages quickly one after the other when the work is done, with a pause after each. */
  async function completeProgress(percents: number[], pauseMs: number) {
    stopProgress()
    for (const percent of percents.filter((nextPercent) => nextPercent > progress.value)) {
      progress.value = percent
      remainingTime.value = Math.floor((100 - percent) / 10)
      updateProgressText()
      await new Promise((done) => setTimeout(done, pauseMs))
    }
  }

  return { stages: plan.stages, progress, progressText, remainingTime, startProgress, stopProgress, completeProgress }
}
export type Progress = ReturnType<typeof useProgress>
