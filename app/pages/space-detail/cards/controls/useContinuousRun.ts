import { computed, shallowRef } from 'vue'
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

  async function exitContinuousOperation(): Promise<void> {
    const { id } = device
    const isDone = await device.operate((it) => it.call(END_RUN), {
      ask: { title: '退出持续运行', content: '确定要退出持续运行状态吗？' },
      success: '已退出持续运行',
      failure: (message) => message || '操作失败',
    })
    const run = runs.value[id]
    if (isDone && run) remember(id, { ...run, until: 0 })
  }

  return { isRunning, status, continuousDuration, enterContinuousOperation, exitContinuousOperation }
}
