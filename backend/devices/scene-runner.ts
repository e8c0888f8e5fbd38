import { BINDING } from '../../app/data/general/codes'
import type { SceneRule } from '../../app/data/devices/scene-rule'
import type { Backend } from '../core/area'
import { marginOf, type Values, valuesOf } from './device-simulation'
import { homesOf, SPACES } from '../spaces/homes'
import { notify } from '../users/notices'
import { type Scene, SCENE_ACTIONS, type SceneAction, SCENES } from './scene-records'

type Term = NonNullable<SceneRule['terms']>[number]
type Timer = NonNullable<NonNullable<SceneRule['trigger']>['timer']>

const TICK = 1000
const MINUTE = 60_000

const unwrap = (value: unknown) =>
  value && typeof value === 'object' && 'value' in value ? (value as { value: unknown }).value : value

/** Everything that a rule wants done. */
export const ordersOf = ({ branches = [], actions = [] }: SceneRule) =>
  [...branches.flatMap((branch) => branch.then ?? []).flatMap((group) => group.actions ?? []), ...actions].flatMap(
    ({ device }) => device ?? [],
  )

export const deviceIdOf = (device: { selectorValues?: { value?: unknown }[] } | null | undefined) =>
  String(device?.selectorValues?.[0]?.value ?? '')

/** What a rule waits for: readings of a device, or that it comes or goes. */
export function conditionOf({ trigger, terms, branches }: SceneRule) {
  const when = (branches?.[0]?.when ?? []).flatMap((group) => group.terms ?? [])
  return {
    deviceId: deviceIdOf(trigger?.device),
    mode: trigger?.device?.operation?.operator ?? 'reportProperty',
    terms: [...(trigger?.terms ?? terms ?? []), ...when]
      .filter(({ column }) => column)
      .map(({ column, termType, value }): Term => ({ column, termType, value: unwrap(value) })),
  }
}

/**
 * Whether the readings are as a term wants them. Thresholds come as numbers or as text. A reading hovers at its limit
 * and would pass it all day long: what was met before is so until the reading has really moved away.
 */
export function holds({ column = '', termType, value }: Term, values: Values, wasMet = false): boolean {
  const id = column.replace(/^properties\./, '').replace(/\.last$/, '')
  const reading = values[id]
  const limit = unwrap(value)
  const margin = wasMet ? marginOf(id) : 0
  if (reading === undefined) return false
  if (termType === 'btw') {
    const [low, high] = limit as unknown[]
    return Number(reading) >= Number(low) - margin && Number(reading) <= Number(high) + margin
  }
  if (termType === 'gt') return Number(reading) > Number(limit) - margin
  if (termType === 'gte') return Number(reading) >= Number(limit) - margin
  if (termType === 'lt') return Number(reading) < Number(limit) + margin
  if (termType === 'lte') return Number(reading) <= Number(limit) + margin
  if (typeof reading === 'number') return Math.abs(reading - Number(limit)) <= margin
  return String(reading) === String(limit)
}

/** Whether a timer goes off in this minute. Weekdays count from 1 for Monday. */
export function isDue({ cron, once, when }: Timer, time: Date): boolean {
  const [hour, minute] = (once?.time ?? '').split(':')
  const days = when?.map((day) => day || 7).join() || '?'
  const fields = once ? [minute, hour, days] : (cron ?? '').split(' ').filter((_, i) => [1, 2, 5].includes(i))
  const now = [time.getMinutes(), time.getHours(), time.getDay() || 7]
  const covers = (field: string, value: number) =>
    /^[*?]$/.test(field) ||
    field.split(',').some((piece) => {
      const [first, last = first] = piece.split('-').map(Number)
      return value >= first! && value <= last!
    })
  return fields.length === 3 && fields.every((field, i) => covers(field!, now[i]!))
}

/** Does what the enabled scenes say, at their time and when devices report. */
export function runScenes({ api, store, bus }: Backend) {
  const scenes = store.open(SCENES)
  const actions = store.open(SCENE_ACTIONS)
  const spaces = store.open(SPACES)
  const homes = homesOf(store)
  /** How far a test has set the clock forward. */
  let ahead = 0
  let lastMinute = Math.floor(Date.now() / MINUTE)

  function run(scene: Scene, { actionName, sceneRule }: SceneAction) {
    const cause = `智能场景“${scene.name}”`
    for (const device of ordersOf(sceneRule)) {
      const deviceId = deviceIdOf(device)
      const { functionId, properties = {}, inputs = [] } = device.message ?? {}
      const order = { userId: scene.owner, deviceId, cause }
      try {
        const isHere = !scene.spaceId || homes.spaceIdOf(BINDING.DEVICE, deviceId) === scene.spaceId
        if (!isHere) throw new Error('设备已不在这个空间')
        if (functionId) {
          const given = Object.fromEntries(inputs.map(({ name, value }) => [name, unwrap(value)]))
          bus.emit('operate-device', { ...order, functionId, inputs: given })
        }
        for (const [propertyId, value] of Object.entries(properties)) {
          bus.emit('operate-device', { ...order, propertyId, value: unwrap(value) })
        }
      } catch (failure) {
        notify(store, scene.owner, `${cause}没有完成`, `${actionName}：${(failure as Error).message}`)
      }
    }
  }

  /** A condition sets a scene off when it becomes true, not for as long as it stays so. */
  function watch(scene: Scene, action: SceneAction) {
    const { deviceId, mode, terms } = conditionOf(action.sceneRule)
    const device = homes.findDevice(scene.owner, deviceId)
    if (!device) return
    const waitsForReadings = mode === 'reportProperty'
    const values = valuesOf(device, Date.now())
    const fits = terms.every((term) => holds(term, values, waitsForReadings && action.isMet))
    const isMet = waitsForReadings ? fits && terms.length > 0 : device.state === mode
    if (isMet === action.isMet) return
    actions.update(action.id, { isMet })
    // A device that was online all along has not come online.
    const isNews = waitsForReadings || action.isMet !== undefined
    if (isMet && isNews && fits) run(scene, action)
  }

  function tick() {
    const time = new Date(Date.now() + ahead)
    const minute = Math.floor(time.getTime() / MINUTE)
    const isNewMinute = minute !== lastMinute
    lastMinute = minute
    for (const scene of scenes.where('enabled', 1).filter((one) => !one.spaceId || !!spaces.get(one.spaceId))) {
      for (const action of scene.actionIds.map((id) => actions.get(id)!)) {
        const { type, timer } = action.sceneRule.trigger!
        try {
          if (type === 'device') watch(scene, action)
          if (type === 'timer' && isNewMinute && isDue(timer!, time)) run(scene, action)
        } catch (error) {
          console.error(`Scene action ${action.id} cannot be carried out:`, (error as Error).message)
        }
      }
    }
  }

  const timer = setInterval(tick, TICK).unref()
  api.addHook('onClose', async () => clearInterval(timer))
  bus.on('control-clock', (at) => {
    ahead = at - Date.now()
    lastMinute = 0
    tick()
  })
  bus.on('control-device', tick)
  bus.on('reset', () => {
    ahead = 0
    lastMinute = Math.floor(Date.now() / MINUTE)
  })
}
