import { BINDING } from '../../app/data/general/codes'
import { type Backend, NOT_POSSIBLE, Refusal, refuse } from '../core/routes'
import { runPeriodically } from '../core/run-periodically'
import { createRateCounter } from '../core/rate-counter'
import { cachePerRecord } from '../core/cache-per-record'
import { defineTable, type Store } from '../core/store'
import { isRepeatedFeeding, getDeviceValues } from './device-simulation'
import { createSpaceAccess, buildSpacePagePath, SPACES } from '../spaces/space-access'
import { addNotice } from '../users/notices'
import { type Scene, SCENE_ACTIONS, type SceneAction, SCENES } from './scene-records'
import {
  canRunLate,
  evaluateCondition,
  getCondition,
  getCommandIds,
  getSelectedDeviceId,
  isTermMet,
  isTimerDue,
  isValidRule,
  getCommands,
  unwrapValue,
} from './scene-rules'

/** The last minute for which timers were checked, in minutes since the epoch. */
const TIMER_PROGRESS = defineTable<{ id: 'timers'; minute: number }>('scene-clock')

const CHECK_INTERVAL_MS = 1000
const MINUTE = 60_000
/** How late a device may still feed the animals. They should not get their breakfast in the evening. */
const MAX_DELAY_MINUTES = 10
/** How many minutes the clock must run normally after it has jumped ahead, before timers use the new time. */
const CLOCK_CONFIRMATION_MINUTES = 2
/** The longest time between two runs of a timer. */
const WEEK_MINUTES = 7 * 24 * 60
/** How many of its last runs a task stores. */
const MAX_REMEMBERED_TIMES = 10
/** How many commands the scenes of one user may send in a minute. Two scenes that undo each other would never stop. */
const MAX_COMMANDS_PER_MINUTE = 500

/** Earlier versions also saved invalid rules. */
const hasValidRule = cachePerRecord(({ sceneRule }: SceneAction) => isValidRule(sceneRule))

/** Returns the enabled scenes of a user that depend on the readings of a device. They can't run while it is offline. */
export function getScenesTriggeredByReadings(store: Store, userId: number, deviceId: string): Scene[] {
  const isTriggeredByReadings = (action?: SceneAction) => {
    if (!action || !hasValidRule(action)) return false
    const condition = getCondition(action.sceneRule)
    return condition.mode === 'reportProperty' && condition.deviceId === deviceId
  }
  const actions = store.open(SCENE_ACTIONS)
  const enabled = store
    .open(SCENES)
    .where('owner', userId)
    .filter((scene) => scene.enabled)
  return enabled.filter(({ actionIds }) => actionIds.some((id) => isTriggeredByReadings(actions.get(id))))
}

/**
 * Formats a local time as "2030-01-31 08:15". When summer time ends, an hour occurs twice and gives the same texts, so
 * a task runs only once.
 */
const formatMinute = cachePerRecord((time: Date) => time.toLocaleString('sv').slice(0, 16))

/** Starts to run the tasks of enabled scenes, at their time or when devices report certain readings. */
export function startSceneRunner(backend: Backend) {
  const { store, bus } = backend
  const scenes = store.open(SCENES)
  const actions = store.open(SCENE_ACTIONS)
  const timerProgress = store.open(TIMER_PROGRESS)
  const spaces = store.open(SPACES)
  const access = createSpaceAccess(store)
  /** How many milliseconds a test has set the clock forward. */
  let clockOffset = 0
  const countCommand = createRateCounter(MINUTE)

  /** Adds a notice for the owner with the reason why a task has failed. */
  const notifyOfFailure = ({ owner, name, spaceId }: Scene, { actionName }: SceneAction, reason: string) =>
    addNotice(store, owner, `智能场景“${name}”没有完成`, `${actionName}：${reason}`, buildSpacePagePath(spaceId))

  /**
   * Sends the commands of a task to its devices. Stores which devices are offline, so that they get the commands later.
   * With `pendingCommands`, sends only to the devices that have not received the commands before.
   */
  function sendTaskCommands(scene: Scene, action: SceneAction, dueTime: number, pendingCommands?: SceneAction['owed']) {
    const { trigger } = action.sceneRule
    const sensorIds = trigger?.type === 'device' ? [getSelectedDeviceId(trigger.device)] : []
    const offlineDeviceIds = new Set<string>()
    const commandCounts = getCommandIds(action.sceneRule).map(() => countCommand(scene.owner))
    if (commandCounts.includes(MAX_COMMANDS_PER_MINUTE + 1))
      notifyOfFailure(scene, action, '场景动作太频繁，请检查它们是否互相触发')
    if (commandCounts.some((count) => count > MAX_COMMANDS_PER_MINUTE)) return
    for (const command of getCommands(action.sceneRule)) {
      const deviceId = getSelectedDeviceId(command)
      if (pendingCommands && !pendingCommands.deviceIds.includes(deviceId)) continue
      const { functionId, properties = {}, inputs = [] } = command.message ?? {}
      const commandBase = { userId: scene.owner, deviceId, cause: `智能场景“${scene.name}”` }
      try {
        const isDeviceInSpace = (id: string) =>
          !scene.spaceId || access.findSpaceId(BINDING.DEVICE, id) === scene.spaceId
        if (![deviceId, ...sensorIds].every(isDeviceInSpace)) refuse(NOT_POSSIBLE, '设备已不在这个空间')
        const device = access.requireDevice(scene.owner, deviceId)
        if (device.state !== 'online') {
          offlineDeviceIds.add(deviceId)
          continue
        }
        // Somebody may have fed the animals by hand in the meantime.
        const isStillNeeded = (commandId: string) =>
          !pendingCommands || !isRepeatedFeeding(device, commandId, pendingCommands.since - clockOffset)
        store.runTransaction(() => {
          if (functionId && isStillNeeded(functionId)) {
            const inputValues = Object.fromEntries(inputs.map(({ name, value }) => [name, unwrapValue(value)]))
            bus.emit('operate-device', { ...commandBase, functionId, inputs: inputValues })
          }
          for (const [propertyId, value] of Object.entries(properties).filter(([id]) => isStillNeeded(id))) {
            bus.emit('operate-device', { ...commandBase, propertyId, value: unwrapValue(value) })
          }
        })
      } catch (error) {
        if (!(error instanceof Refusal)) console.error(`Scene action ${action.id} failed:`, error)
        notifyOfFailure(scene, action, error instanceof Refusal ? error.message : '系统异常')
      }
    }
    const { id, owed } = action
    if (offlineDeviceIds.size || owed)
      actions.update(id, {
        owed: offlineDeviceIds.size ? { ...owed, since: dueTime, deviceIds: [...offlineDeviceIds] } : undefined,
      })
  }

  /**
   * Sends commands to devices that were offline when the task was due. Feeding is only up to ten minutes late. After
   * that the owner gets a notice instead, because they may have fed the animals by hand.
   */
  function sendPendingCommands(scene: Scene, action: SceneAction) {
    const { owed, sceneRule } = action
    if (!owed) return
    const isLate = Math.abs(Date.now() + clockOffset - owed.since) >= MAX_DELAY_MINUTES * MINUTE
    const isBack = owed.deviceIds.some((id) => access.findDevice(scene.owner, id)?.state === 'online')
    if (isBack && (canRunLate(sceneRule) || !isLate)) return sendTaskCommands(scene, action, owed.since, owed)
    if (!isLate || owed.isTold) return
    actions.update(action.id, { owed: canRunLate(sceneRule) ? { ...owed, isTold: true } : undefined })
    notifyOfFailure(
      scene,
      action,
      canRunLate(sceneRule) ? '设备离线，恢复后会自动补上' : '设备离线，需要的话请手动补上',
    )
  }

  /** Whether the condition of a task has become true since the last check. Saves the result of this check. */
  function hasConditionBecomeTrue(scene: Scene, action: SceneAction) {
    const { deviceId, mode, terms } = getCondition(action.sceneRule)
    const device = access.findDevice(scene.owner, deviceId)
    const waitsForReadings = mode === 'reportProperty'
    if (!device || (waitsForReadings && device.state !== 'online')) return false
    const values = getDeviceValues(device, Date.now())
    const nextState = waitsForReadings
      ? evaluateCondition(terms, values, action)
      : { isMet: device.state === mode, isNear: false }
    if (nextState.isMet === action.isMet && nextState.isNear === !!action.isNear) return false
    actions.update(action.id, nextState.isMet || nextState.isNear ? nextState : { ...nextState, owed: undefined })
    if (!nextState.isMet || action.isMet) return false
    // Without an earlier check, `isMet` is undefined, and the device may have been online or offline for a long time.
    return waitsForReadings || (action.isMet === false && terms.every((term) => isTermMet(term, values)))
  }

  /** The minute to which the clock has jumped last, and the minute of the latest check after that. */
  let clockJump = { to: 0, lastCheck: 0 }
  /**
   * Whether the clock has run normally for a while after a jump. Until then its time may be wrong. Tasks that ran too
   * early because of a wrong time would not run again at the right time.
   */
  function isClockReliable(minute: number): boolean {
    const isConsecutive = minute === clockJump.lastCheck || minute === clockJump.lastCheck + 1
    clockJump = { to: isConsecutive ? clockJump.to : minute, lastCheck: minute }
    return minute - clockJump.to >= CLOCK_CONFIRMATION_MINUTES
  }

  /** Returns the minutes since the last check, latest first. After a restart there can be many. */
  function getUncheckedMinutes(currentTime: number): Date[] {
    const minute = Math.floor(currentTime / MINUTE)
    const lastMinute = timerProgress.get('timers')?.minute
    if (minute === lastMinute || (lastMinute && minute > lastMinute + MAX_DELAY_MINUTES && !isClockReliable(minute)))
      return []
    timerProgress.add({ id: 'timers', minute })
    if (lastMinute === undefined) return []
    // After the clock was set back, the same minutes come again. `doneFor` prevents a second run of tasks.
    const count = minute < lastMinute ? 1 : Math.min(minute - lastMinute, WEEK_MINUTES)
    return Array.from({ length: count }, (_, minutesAgo) => new Date((minute - minutesAgo) * MINUTE))
  }

  /**
   * Runs a task whose timer was due at the given times, which are sorted from latest to earliest. Settings such as a
   * light are applied even if they are very late. Feeding and water changes run once, for the latest time. It is too
   * late for those that were due until `missedUntil`, so the owner gets a notice instead.
   */
  function runTimerTask(scene: Scene, action: SceneAction, times: Date[], missedUntil: number) {
    const latest = times[0]!.getTime()
    if (canRunLate(action.sceneRule)) return sendTaskCommands(scene, action, latest)
    const { doneFor = [] } = action
    const isFirstRunAt = (time: Date) => !doneFor.includes(formatMinute(time))
    const missedTimes = times.filter((time) => time.getTime() <= missedUntil && isFirstRunAt(time))
    const currentTimes = times.slice(0, 1).filter((time) => time.getTime() > missedUntil && isFirstRunAt(time))
    const newMinutes = [...currentTimes, ...missedTimes].slice(0, MAX_REMEMBERED_TIMES).map(formatMinute).reverse()
    if (!newMinutes.length) return
    actions.update(action.id, { doneFor: [...doneFor, ...newMinutes].slice(-MAX_REMEMBERED_TIMES) })
    const [lastMissed, firstMissed] = [missedTimes[0], missedTimes.at(-1)].map((time) => time && formatMinute(time))
    const timeText =
      firstMissed === lastMissed ? `${lastMissed} 时` : `${firstMissed} 到 ${lastMissed} 的 ${missedTimes.length} 次，`
    if (lastMissed) notifyOfFailure(scene, action, `${timeText}系统没有运行，需要的话请手动补上`)
    if (currentTimes.length) sendTaskCommands(scene, action, latest)
  }

  /** Returns the tasks of all enabled scenes. A task may be missing after the disk was damaged. */
  function* getActiveTasks() {
    for (const scene of scenes.where('enabled', 1).filter((scene) => !scene.spaceId || !!spaces.get(scene.spaceId)))
      for (const id of scene.actionIds) {
        const action = actions.get(id)
        if (action && hasValidRule(action)) yield { scene, action }
      }
  }

  /** Runs `work` for one task. An error is logged, so that the other tasks still run. */
  function runWithErrorLog({ id }: SceneAction, work: () => void) {
    try {
      work()
    } catch (error) {
      console.error(`Scene action ${id} cannot be carried out:`, (error as Error).message)
    }
  }

  /** Runs the tasks whose time has come or whose condition has become true. */
  function runDueTasks() {
    const now = Date.now() + clockOffset
    const minutes = getUncheckedMinutes(now)
    const dueTasks: { action: SceneAction; time: number; run: (action: SceneAction) => void }[] = []
    function addTaskIfDue(scene: Scene, action: SceneAction) {
      const addDueTask = (time: number, run: (action: SceneAction) => void) => dueTasks.push({ action, time, run })
      const { type, timer } = action.sceneRule.trigger!
      const times = type === 'timer' ? minutes.filter((time) => isTimerDue(timer!, time)) : []
      const missedUntil = now - (MAX_DELAY_MINUTES + CLOCK_CONFIRMATION_MINUTES + 1) * MINUTE
      if (action.owed) addDueTask(action.owed.since, (currentAction) => sendPendingCommands(scene, currentAction))
      if (times.length)
        addDueTask(times[0]!.getTime(), (currentAction) => runTimerTask(scene, currentAction, times, missedUntil))
      if (type === 'device' && hasConditionBecomeTrue(scene, action))
        addDueTask(now, (currentAction) => sendTaskCommands(scene, currentAction, now))
    }
    for (const { scene, action } of getActiveTasks()) runWithErrorLog(action, () => addTaskIfDue(scene, action))
    // Runs the earliest task first, so that a light is off if it was due to go on and then off again.
    for (const { action, run } of dueTasks.sort((a, b) => a.time - b.time))
      runWithErrorLog(action, () => run(actions.get(action.id)!))
  }

  runPeriodically(CHECK_INTERVAL_MS, backend, runDueTasks)
  bus.on('control-clock', (time) => {
    clockOffset = time - Date.now()
    timerProgress.add({ id: 'timers', minute: Math.floor(time / MINUTE) - 1 })
    runDueTasks()
  })
  bus.on('control-device', runDueTasks)
  bus.on('reset', () => (clockOffset = 0))
}
