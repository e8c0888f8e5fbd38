import { computed, shallowRef, watch } from 'vue'
import { storage } from '../../../../shell/storage'
import type { CardDevice } from '../../device-link/card-device'
import { END_RUN, START_RUN } from './user-controls'
import { showToast } from '../../../../shell/overlays'

interface Run {
  minutes: number
  /** Milliseconds since the epoch; 0 once it was stopped. */
  until: number
}

/** Device → its last run that was started on this phone, so that it can be stopped on a later visit. */
const RUNS = 'continuous_operation'
const MINUTE = 60_000
const USUAL_MINUTES = 60
const END = '已退出持续运行'

const recallRuns = () => storage.get<Record<string, Run | undefined> | null>(RUNS) ?? {}

/** A device that keeps running for some time, whatever its other settings say. */
export function useContinuousRun(device: CardDevice) {
  const runs = shallowRef(recallRuns())
  const lastRun = computed(() => runs.value[device.id])
  const isUnderWay = computed(() => !!lastRun.value && lastRun.value.until > Date.now())
  /** Some devices tell it themselves, whoever started them. */
  const isRunning = computed(() =>
    device.has('continuous_operation') ? device.value('continuous_operation') : isUnderWay.value,
  )
  const status = computed(() => {
    if (!isRunning.value) return '已停止'
    return isUnderWay.value ? `运行中 (${lastRun.value!.minutes}分钟)` : '运行中'
  })
  const continuousDuration = computed(() => lastRun.value?.minutes ?? USUAL_MINUTES)

  function remember(deviceId: string, run: Run): void {
    runs.value = { ...recallRuns(), [deviceId]: run }
    storage.trySet(RUNS, runs.value)
  }

  function rememberEnd(deviceId: string): void {
    const run = runs.value[deviceId]
    if (run) remember(deviceId, { ...run, until: 0 })
  }
  // Whoever ended it: the next run may be somebody else's, and last for another time.
  watch([() => device.id, () => device.told('continuous_operation')], ([id, isOn], [before, wasOn]) => {
    if (id === before && wasOn && !isOn) rememberEnd(id)
  })

  async function enterContinuousOperation(minutes: number): Promise<void> {
    const { id } = device
    const rememberStart = () => remember(id, { minutes, until: Date.now() + minutes * MINUTE })
    const isDone = await device.operate((it) => it.call(START_RUN, { duration: minutes }), {
      success: '已进入持续运行',
      failure: (message) => message || '操作失败',
      unknown() {
        // What may be running can be stopped.
        rememberStart()
        showToast({ title: '没有收到设备的回应，可能已开始运行', type: 'warning', simple: true, duration: 4000 })
      },
    })
    if (isDone) rememberStart()
  }

  /** The answer got lost: the device knows whether it still runs. */
  async function tellEnd(): Promise<void> {
    const isHeard = (await device.refresh()) && device.has('continuous_operation')
    if (isHeard && !isRunning.value) showToast({ title: END, type: 'success', centered: true })
    else showToast({ title: '没有收到设备的回应，可能仍在运行', type: 'warning', simple: true, duration: 4000 })
  }

  async function exitContinuousOperation(): Promise<void> {
    const { id } = device
    const isDone = await device.operate((it) => it.call(END_RUN), {
      ask: { title: '退出持续运行', content: '确定要退出持续运行状态吗？' },
      success: END,
      failure: (message) => message || '操作失败',
      unknown: () => void tellEnd(),
    })
    if (isDone) rememberEnd(id)
  }

  return { isRunning, status, continuousDuration, enterContinuousOperation, exitContinuousOperation }
}
