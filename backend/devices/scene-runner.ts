import { BINDING } from '../../app/data/general/codes'
import { type Backend, NOT_POSSIBLE, Refusal, refuse } from '../core/area'
import { every } from '../core/every'
import { countFor } from '../core/pace'
import { perRecord } from '../core/per-record'
import { defineTable, type Store } from '../core/store'
import { hasFed, valuesOf } from './device-simulation'
import { createSpaceAccess, buildSpacePagePath, SPACES } from '../spaces/space-access'
import { notify } from '../users/notices'
import { type Scene, SCENE_ACTIONS, type SceneAction, SCENES } from './scene-records'
import {
  canWait,
  compare,
  conditionOf,
  deedsOf,
  deviceIdOf,
  holds,
  isDue,
  isReadable,
  ordersOf,
  unwrap,
} from './scene-rules'

/** The minute, since the epoch, up to which timers have been looked at. */
const LOOKED = defineTable<{ id: 'timers'; minute: number }>('scene-clock')

const TICK = 1000
const MINUTE = 60_000
/** In minutes. A meal comes late by no more than this; animals get no breakfast in the evening. */
const GRACE = 10
/** In minutes. A clock that has jumped ahead is believed once it has gone on there for so long. */
const UNTIL_SURE = 2
/** In minutes. No timer goes off more seldom. */
const WEEK = 7 * 24 * 60
/** How many of its last times a task remembers. */
const REMEMBERED = 10
/** What one user's scenes may do in a minute: two that undo each other would go on for ever. */
const MOST_DEEDS = 500

/** Older versions took any. */
const isFit = perRecord(({ sceneRule }: SceneAction) => isReadable(sceneRule))

/** A user's scenes that do nothing while a device does not report. */
export function scenesWaitingFor(store: Store, userId: number, deviceId: string): Scene[] {
  const waits = (action?: SceneAction) => {
    if (!action || !isFit(action)) return false
    const condition = conditionOf(action.sceneRule)
    return condition.mode === 'reportProperty' && condition.deviceId === deviceId
  }
  const actions = store.open(SCENE_ACTIONS)
  const enabled = store
    .open(SCENES)
    .where('owner', userId)
    .filter((scene) => scene.enabled)
  return enabled.filter(({ actionIds }) => actionIds.some((id) => waits(actions.get(id))))
}

/** 2030-01-31 08:15, by the clock on the wall: an hour that comes twice in autumn counts once. */
const momentOf = perRecord((time: Date) => time.toLocaleString('sv').slice(0, 16))

/** Does what the enabled scenes say, at their time and when devices report. */
export function runScenes(backend: Backend) {
  const { store, bus } = backend
  const scenes = store.open(SCENES)
  const actions = store.open(SCENE_ACTIONS)
  const looked = store.open(LOOKED)
  const spaces = store.open(SPACES)
  const access = createSpaceAccess(store)
  /** How far a test has set the clock forward. */
  let ahead = 0
  const countDeed = countFor(MINUTE)

  /** Tells the owner why a task was not done. */
  const excuse = ({ owner, name, spaceId }: Scene, { actionName }: SceneAction, reason: string) =>
    notify(store, owner, `智能场景“${name}”没有完成`, `${actionName}：${reason}`, buildSpacePagePath(spaceId))

  /**
   * Does what a task has wanted `since` then, and notes what devices that are offline could not do. Given such `debts`,
   * does only those.
   */
  function run(scene: Scene, action: SceneAction, since: number, debts?: SceneAction['owed']) {
    const { trigger } = action.sceneRule
    const sensorIds = trigger?.type === 'device' ? [deviceIdOf(trigger.device)] : []
    const away = new Set<string>()
    const counts = deedsOf(action.sceneRule).map(() => countDeed(scene.owner))
    if (counts.includes(MOST_DEEDS + 1)) excuse(scene, action, '场景动作太频繁，请检查它们是否互相触发')
    if (counts.some((count) => count > MOST_DEEDS)) return
    for (const target of ordersOf(action.sceneRule)) {
      const deviceId = deviceIdOf(target)
      if (debts && !debts.deviceIds.includes(deviceId)) continue
      const { functionId, properties = {}, inputs = [] } = target.message ?? {}
      const order = { userId: scene.owner, deviceId, cause: `智能场景“${scene.name}”` }
      try {
        const isHere = (id: string) => !scene.spaceId || access.findSpaceId(BINDING.DEVICE, id) === scene.spaceId
        if (![deviceId, ...sensorIds].every(isHere)) refuse(NOT_POSSIBLE, '设备已不在这个空间')
        const device = access.requireDevice(scene.owner, deviceId)
        if (device.state !== 'online') {
          away.add(deviceId)
          continue
        }
        // Somebody may have pressed the button on the feeder meanwhile.
        const isWanted = (id: string) => !debts || !hasFed(device, id, debts.since - ahead)
        store.run(() => {
          if (functionId && isWanted(functionId)) {
            const given = Object.fromEntries(inputs.map(({ name, value }) => [name, unwrap(value)]))
            bus.emit('operate-device', { ...order, functionId, inputs: given })
          }
          for (const [propertyId, value] of Object.entries(properties).filter(([id]) => isWanted(id))) {
            bus.emit('operate-device', { ...order, propertyId, value: unwrap(value) })
          }
        })
      } catch (failure) {
        if (!(failure instanceof Refusal)) console.error(`Scene action ${action.id} failed:`, failure)
        excuse(scene, action, failure instanceof Refusal ? failure.message : '系统异常')
      }
    }
    const { id, owed } = action
    if (away.size || owed)
      actions.update(id, { owed: away.size ? { ...owed, since, deviceIds: [...away] } : undefined })
  }

  /**
   * A device that was offline does on its return what it has missed, as if it had been there. A meal comes late by ten
   * minutes at most: then its owner reads that it was left out, and may have given it.
   */
  function makeUp(scene: Scene, action: SceneAction) {
    const { owed, sceneRule } = action
    if (!owed) return
    const isLate = Math.abs(Date.now() + ahead - owed.since) >= GRACE * MINUTE
    const isBack = owed.deviceIds.some((id) => access.findDevice(scene.owner, id)?.state === 'online')
    if (isBack && (canWait(sceneRule) || !isLate)) return run(scene, action, owed.since, owed)
    if (!isLate || owed.isTold) return
    actions.update(action.id, { owed: canWait(sceneRule) ? { ...owed, isTold: true } : undefined })
    excuse(scene, action, canWait(sceneRule) ? '设备离线，恢复后会自动补上' : '设备离线，需要的话请手动补上')
  }

  /** A condition sets a scene off when it becomes true, not for as long as it stays so. Returns whether it does. */
  function watch(scene: Scene, action: SceneAction) {
    const { deviceId, mode, terms } = conditionOf(action.sceneRule)
    const device = access.findDevice(scene.owner, deviceId)
    const waitsForReadings = mode === 'reportProperty'
    if (!device || (waitsForReadings && device.state !== 'online')) return false
    const values = valuesOf(device, Date.now())
    const now = waitsForReadings ? compare(terms, values, action) : { isMet: device.state === mode, isNear: false }
    if (now.isMet === action.isMet && now.isNear === !!action.isNear) return false
    actions.update(action.id, now.isMet || now.isNear ? now : { ...now, owed: undefined })
    if (!now.isMet || action.isMet) return false
    // A device that was online all along has not come online.
    return waitsForReadings || (action.isMet === false && terms.every((term) => holds(term, values)))
  }

  /** The minute to which the clock has jumped ahead, and the latest one that followed. */
  let jump = { to: 0, since: 0 }
  /** A clock may be far ahead for a moment: what it says is due then would be missing when its time really comes. */
  function isSure(minute: number): boolean {
    const goesOn = minute === jump.since || minute === jump.since + 1
    jump = { to: goesOn ? jump.to : minute, since: minute }
    return minute - jump.to >= UNTIL_SURE
  }

  /** The minutes since the last look, the latest first: more than one after a restart. */
  function minutesToLookAt(now: number): Date[] {
    const minute = Math.floor(now / MINUTE)
    const last = looked.get('timers')?.minute
    if (minute === last || (last && minute > last + GRACE && !isSure(minute))) return []
    looked.add({ id: 'timers', minute })
    if (last === undefined) return []
    // The clock was set back: what has been done already is known by its moment.
    const count = minute < last ? 1 : Math.min(minute - last, WEEK)
    return Array.from({ length: count }, (_, ago) => new Date((minute - ago) * MINUTE))
  }

  /**
   * What a lamp missed it does however late. For the same moment a meal is given once: `times` has the latest first, and
   * that one is still made up for, unless it is `late` as well; whatever was missed so long ago is told.
   */
  function goOff(scene: Scene, action: SceneAction, times: Date[], late: number) {
    const latest = times[0]!.getTime()
    if (canWait(action.sceneRule)) return run(scene, action, latest)
    const { doneFor = [] } = action
    const isNew = (time: Date) => !doneFor.includes(momentOf(time))
    const missed = times.filter((time) => time.getTime() <= late && isNew(time))
    const inTime = times.slice(0, 1).filter((time) => time.getTime() > late && isNew(time))
    const news = [...inTime, ...missed].slice(0, REMEMBERED).map(momentOf).reverse()
    if (!news.length) return
    actions.update(action.id, { doneFor: [...doneFor, ...news].slice(-REMEMBERED) })
    const [last, first] = [missed[0], missed.at(-1)].map((time) => time && momentOf(time))
    const when = first === last ? `${last} 时` : `${first} 到 ${last} 的 ${missed.length} 次，`
    if (last) excuse(scene, action, `${when}系统没有运行，需要的话请手动补上`)
    if (inTime.length) run(scene, action, latest)
  }

  /** The tasks of the scenes that are switched on; one may be missing after damage to the disk. */
  function* activeTasks() {
    for (const scene of scenes.where('enabled', 1).filter((one) => !one.spaceId || !!spaces.get(one.spaceId)))
      for (const id of scene.actionIds) {
        const action = actions.get(id)
        if (action && isFit(action)) yield { scene, action }
      }
  }

  /** Whatever is wrong with one task, the others are done. */
  function alone({ id }: SceneAction, deed: () => void) {
    try {
      deed()
    } catch (error) {
      console.error(`Scene action ${id} cannot be carried out:`, (error as Error).message)
    }
  }

  function tick() {
    const now = Date.now() + ahead
    const minutes = minutesToLookAt(now)
    const todo: { action: SceneAction; time: number; deed: (action: SceneAction) => void }[] = []
    for (const { scene, action } of activeTasks())
      alone(action, () => {
        const plan = (time: number, deed: (action: SceneAction) => void) => todo.push({ action, time, deed })
        const { type, timer } = action.sceneRule.trigger!
        const times = type === 'timer' ? minutes.filter((time) => isDue(timer!, time)) : []
        const late = now - (GRACE + UNTIL_SURE + 1) * MINUTE
        if (action.owed) plan(action.owed.since, (one) => makeUp(scene, one))
        if (times.length) plan(times[0]!.getTime(), (one) => goOff(scene, one, times, late))
        if (type === 'device' && watch(scene, action)) plan(now, (one) => run(scene, one, now))
      })
    // The earliest first: a light that should have gone on and off ends up off.
    for (const { action, deed } of todo.sort((one, other) => one.time - other.time))
      alone(action, () => deed(actions.get(action.id)!))
  }

  every(TICK, backend, tick)
  bus.on('control-clock', (at) => {
    ahead = at - Date.now()
    looked.add({ id: 'timers', minute: Math.floor(at / MINUTE) - 1 })
    tick()
  })
  bus.on('control-device', tick)
  bus.on('reset', () => (ahead = 0))
}
