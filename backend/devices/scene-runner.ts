import { BINDING } from '../../app/data/general/codes'
import { type Backend, NOT_POSSIBLE, Refusal, refuse } from '../core/area'
import { every } from '../core/every'
import { countFor } from '../core/pace'
import { perRecord } from '../core/per-record'
import { defineTable } from '../core/store'
import { valuesOf } from './device-simulation'
import { homesOf, pageOfSpace, SPACES } from '../spaces/homes'
import { notify } from '../users/notices'
import { type Scene, SCENE_ACTIONS, type SceneAction, SCENES } from './scene-records'
import { compare, conditionOf, deedsOf, deviceIdOf, holds, isDue, isReadable, ordersOf, unwrap } from './scene-rules'

/** The minute, since the epoch, up to which timers have been looked at. */
const LOOKED = defineTable<{ id: 'timers'; minute: number }>('scene-clock')

const TICK = 1000
const MINUTE = 60_000
/** In minutes. What was due or failed so long ago is made up for; animals get no breakfast in the evening. */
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

/** 2030-01-31 08:15, by the clock on the wall: an hour that comes twice in autumn counts once. */
const momentOf = perRecord((time: Date) => time.toLocaleString('sv').slice(0, 16))

/** Does what the enabled scenes say, at their time and when devices report. */
export function runScenes(backend: Backend) {
  const { store, bus } = backend
  const scenes = store.open(SCENES)
  const actions = store.open(SCENE_ACTIONS)
  const looked = store.open(LOOKED)
  const spaces = store.open(SPACES)
  const homes = homesOf(store)
  /** How far a test has set the clock forward. */
  let ahead = 0
  const countDeed = countFor(MINUTE)

  /** Tells the owner why a task was not done. */
  const excuse = ({ owner, name, spaceId }: Scene, { actionName }: SceneAction, reason: string) =>
    notify(store, owner, `智能场景“${name}”没有完成`, `${actionName}：${reason}`, pageOfSpace(spaceId))

  const isAway = ({ owner }: Scene, deviceId: string) =>
    (homes.findDevice(owner, deviceId)?.state ?? 'online') !== 'online'

  /** What it cannot do while a device is offline it owes, and of that does what it can `later`. */
  function run(scene: Scene, action: SceneAction, later?: SceneAction['owed']) {
    const { trigger } = action.sceneRule
    const sensorIds = trigger?.type === 'device' ? [deviceIdOf(trigger.device)] : []
    const away: string[] = []
    const counts = deedsOf(action.sceneRule).map(() => countDeed(scene.owner))
    if (counts.includes(MOST_DEEDS + 1)) excuse(scene, action, '场景动作太频繁，请检查它们是否互相触发')
    if (counts.some((count) => count > MOST_DEEDS)) return
    for (const device of ordersOf(action.sceneRule)) {
      const deviceId = deviceIdOf(device)
      if (later && !later.deviceIds.includes(deviceId)) continue
      const { functionId, properties = {}, inputs = [] } = device.message ?? {}
      const order = { userId: scene.owner, deviceId, cause: `智能场景“${scene.name}”` }
      try {
        const isHere = (id: string) => !scene.spaceId || homes.spaceIdOf(BINDING.DEVICE, id) === scene.spaceId
        if (![deviceId, ...sensorIds].every(isHere)) refuse(NOT_POSSIBLE, '设备已不在这个空间')
        if (isAway(scene, deviceId)) {
          away.push(deviceId)
          continue
        }
        store.run(() => {
          // Whoever has read that a meal was left out may have given it.
          if (functionId && !later?.isTold) {
            const given = Object.fromEntries(inputs.map(({ name, value }) => [name, unwrap(value)]))
            bus.emit('operate-device', { ...order, functionId, inputs: given })
          }
          for (const [propertyId, value] of Object.entries(properties)) {
            bus.emit('operate-device', { ...order, propertyId, value: unwrap(value) })
          }
        })
      } catch (failure) {
        if (!(failure instanceof Refusal)) console.error(`Scene action ${action.id} failed:`, failure)
        excuse(scene, action, failure instanceof Refusal ? failure.message : '系统异常')
      }
    }
    const since = (later ?? action.owed)?.since ?? Date.now() + ahead
    if (away.length) actions.update(action.id, { owed: { since, deviceIds: away, isTold: later?.isTold } })
  }

  /**
   * Devices that were offline for a moment do then what they have missed. Later the owner is told, and only what a
   * condition wants is still done, for as long as it is met.
   */
  function makeUp(scene: Scene, { id, sceneRule, owed }: SceneAction) {
    if (!owed) return
    const isLate = Math.abs(Date.now() + ahead - owed.since) >= GRACE * MINUTE
    if (isLate && !owed.isTold) {
      const isWanted = sceneRule.trigger!.type === 'device'
      const action = actions.update(id, { owed: isWanted ? { ...owed, isTold: true } : undefined })
      excuse(scene, action, '设备离线，无法控制')
    } else if (!owed.deviceIds.every((one) => isAway(scene, one))) {
      run(scene, actions.update(id, { owed: undefined }), owed)
    }
  }

  /** A condition sets a scene off when it becomes true, not for as long as it stays so. */
  function watch(scene: Scene, action: SceneAction) {
    const { deviceId, mode, terms } = conditionOf(action.sceneRule)
    const device = homes.findDevice(scene.owner, deviceId)
    if (!device) return
    const values = valuesOf(device, Date.now())
    const waitsForReadings = mode === 'reportProperty'
    const now = waitsForReadings ? compare(terms, values, action) : { isMet: device.state === mode, isNear: false }
    if (now.isMet === action.isMet && now.isNear === !!action.isNear) return
    actions.update(action.id, now.isMet || now.isNear ? now : { ...now, owed: undefined })
    if (!now.isMet || action.isMet) return
    // A device that was online all along has not come online.
    const isNews = action.isMet === false && terms.every((term) => holds(term, values))
    if (waitsForReadings || isNews) run(scene, action)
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
   * For the same moment a timer goes off once. `times` has the latest first: that one is still made up for, unless it is
   * `late` as well; whatever was missed so long ago is told.
   */
  function goOff(scene: Scene, action: SceneAction, times: Date[], late: number) {
    const { doneFor = [] } = actions.get(action.id)!
    const isNew = (time: Date) => !doneFor.includes(momentOf(time))
    const missed = times.filter((time) => time.getTime() <= late && isNew(time))
    const inTime = times.slice(0, 1).filter((time) => time.getTime() > late && isNew(time))
    const news = [...inTime, ...missed].slice(0, REMEMBERED).map(momentOf).reverse()
    if (!news.length) return
    actions.update(action.id, { doneFor: [...doneFor, ...news].slice(-REMEMBERED) })
    const [last, first] = [missed[0], missed.at(-1)].map((time) => time && momentOf(time))
    const when = first === last ? `${last} 时` : `${first} 到 ${last} 的 ${missed.length} 次，`
    if (last) excuse(scene, action, `${when}系统没有运行，需要的话请手动补上`)
    if (inTime.length) run(scene, action)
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
    const minutes = minutesToLookAt(Date.now() + ahead)
    const due: { scene: Scene; action: SceneAction; times: Date[] }[] = []
    const owing: { scene: Scene; action: SceneAction }[] = []
    for (const { scene, action } of activeTasks())
      alone(action, () => {
        if (action.owed) owing.push({ scene, action })
        const { type, timer } = action.sceneRule.trigger!
        if (type === 'device') watch(scene, action)
        const times = type === 'timer' ? minutes.filter((time) => isDue(timer!, time)) : []
        if (times.length) due.push({ scene, action, times })
      })
    // The earliest first: a light that should have gone on and off ends up off.
    for (const { scene, action } of owing.sort((one, other) => one.action.owed!.since - other.action.owed!.since))
      alone(action, () => makeUp(scene, actions.get(action.id)!))
    for (const { scene, action, times } of due.sort((one, other) => Number(one.times[0]) - Number(other.times[0])))
      alone(action, () => goOff(scene, action, times, minutes[0]!.getTime() - (GRACE + UNTIL_SURE + 1) * MINUTE))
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
