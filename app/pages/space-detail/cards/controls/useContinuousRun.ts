import { computed, ref, shallowRef, watch } from 'vue'
import { useIntervalWhileShown } from '../../../../composables/useAutoRefresh'
import { storage } from '../../../../shell/storage'
import type { CardDevice } from '../../device-link/card-device'
import { STOP_CONTINUOUS_RUN, START_CONTINUOUS_RUN } from './user-controls'
import { showToast } from '../../../../shell/overlays'

interface ContinuousRun {
  minutes: number
  /** Planned end in milliseconds since the epoch. 0 after the run was stopped. */
  until: number
}

/**
 * Storage key of a record with the last continuous run of each device, by its id. It contains only runs that this phone
 * has started. With it, users can stop a run on a later visit.
 */
const RUNS_STORAGE_KEY = 'continuous_operation'
const MINUTE = 60_000
const DEFAULT_MINUTES = 60
const STOPPED_TEXT = '已退出持续运行'

const readStoredRuns = () => storage.get<Record<string, ContinuousRun | undefined> | null>(RUNS_STORAGE_KEY) ?? {}

/** Starts and stops a continuous run: the device runs for a chosen time, whatever its other settings are. */
export function useContinuousRun(device: CardDevice) {
  const runs = shallowRef(readStoredRuns())
  const lastRun = computed(() => runs.value[device.id])
  const now = ref(Date.now())
  useIntervalWhileShown(1000, () => (now.value = Date.now()))
  const isLastRunActive = computed(() => !!lastRun.value && lastRun.value.until > now.value)
  /**
   * Some devices report whether a continuous run is active, also if another phone has started it. For other devices,
   * the app relies on the run that this phone has stored.
   */
  const isRunning = computed(() =>
    device.hasProperty('continuous_operation') ? device.getValue('continuous_operation') : isLastRunActive.value,
  )
  const status = computed(() => {
    if (!isRunning.value) return '已停止'
    return isLastRunActive.value ? `运行中 (${lastRun.value!.minutes}分钟)` : '运行中'
  })
  const continuousDuration = computed(() => lastRun.value?.minutes ?? DEFAULT_MINUTES)

  function saveRun(deviceId: string, run: ContinuousRun): void {
    runs.value = { ...readStoredRuns(), [deviceId]: run }
    storage.trySet(RUNS_STORAGE_KEY, runs.value)
  }

  function saveRunEnd(deviceId: string): void {
    const run = runs.value[deviceId]
    if (run) saveRun(deviceId, { ...run, until: 0 })
  }
  /**
   * Ends the stored run when the device reports the end of a run. Otherwise its duration would be shown for the next
   * run, which another phone may start with another duration.
   */
  function saveRunEndIfReported([deviceId, isActive]: [string, boolean], [previousId, wasActive]: [string, boolean]) {
    if (deviceId === previousId && wasActive && !isActive) saveRunEnd(deviceId)
  }
  watch([() => device.id, () => device.getReportedValue('continuous_operation')], saveRunEndIfReported)

  async function enterContinuousOperation(minutes: number): Promise<void> {
    const { id } = device
    const saveStartedRun = () => saveRun(id, { minutes, until: Date.now() + minutes * MINUTE })
    /** The device may be running although its reply got lost. Saving the run lets the user stop it. */
    function saveRunAndWarnOfLostReply() {
      saveStartedRun()
      showToast({ title: '没有收到设备的回应，可能已开始运行', type: 'warning', simple: true, duration: 4000 })
    }
    const isDone = await device.runOperation(
      (commands) => commands.callFunction(START_CONTINUOUS_RUN, { duration: minutes }),
      {
        successToast: '已进入持续运行',
        getErrorToast: (errorMessage) => errorMessage || '操作失败',
        onReplyLost: saveRunAndWarnOfLostReply,
      },
    )
    if (isDone) saveStartedRun()
  }

  /** Handles a stop command whose reply got lost: asks the device whether it still runs, and shows the result. */
  async function showWhetherRunHasStopped(refreshValues: () => Promise<boolean>): Promise<void> {
    const hasReply = (await refreshValues()) && device.hasProperty('continuous_operation')
    if (hasReply && !isRunning.value) showToast({ title: STOPPED_TEXT, type: 'success', centered: true })
    else showToast({ title: '没有收到设备的回应，可能仍在运行', type: 'warning', simple: true, duration: 4000 })
  }

  async function exitContinuousOperation(): Promise<void> {
    const { id } = device
    const isDone = await device.runOperation((commands) => commands.callFunction(STOP_CONTINUOUS_RUN), {
      question: { title: '退出持续运行', content: '确定要退出持续运行状态吗？' },
      successToast: STOPPED_TEXT,
      getErrorToast: (errorMessage) => errorMessage || '操作失败',
      onReplyLost: (refreshValues) => void showWhetherRunHasStopped(refreshValues),
    })
    if (isDone) saveRunEnd(id)
  }

  return { isRunning, status, continuousDuration, enterContinuousOperation, exitContinuousOperation }
}
