import type { SceneRule } from '../../app/data/devices/scene-rule'
import { cachePerRecord } from '../core/cache-per-record'
import { isCareCommand, getMaxFluctuation, type DeviceValues } from './device-simulation'
import type { ConditionState } from './scene-records'

/*
 * Functions that read the rule of a task, to find out when it runs and which commands it sends. `scene-runner.ts` runs
 * the tasks.
 */

type Term = NonNullable<SceneRule['terms']>[number]
type Timer = NonNullable<NonNullable<SceneRule['trigger']>['timer']>

/** Maximum number of terms in the condition of a task, and of its commands. Conditions are checked every second. */
const MAX_TASK_ITEMS = 20

/** Returns a value that may be wrapped in an object. Some rules contain plain values, others `{ value }`. */
export const unwrapValue = (value: unknown) =>
  value && typeof value === 'object' && 'value' in value ? (value as { value: unknown }).value : value

/** Returns all commands of a rule. */
export const getCommands = ({ branches = [], actions = [] }: SceneRule) =>
  [...branches.flatMap((branch) => branch.then ?? []).flatMap((group) => group.actions ?? []), ...actions].flatMap(
    ({ device }) => device ?? [],
  )

/** Returns the ids of all functions and properties in the commands of a rule. */
export const getCommandIds = (rule: SceneRule) =>
  getCommands(rule).flatMap(({ message }) => [message?.functionId ?? [], Object.keys(message?.properties ?? {})].flat())

/**
 * Whether the commands of a rule may run late or twice. This is fine for settings such as a light, but not for feeding
 * or changing water.
 */
export const canRunLate = (rule: SceneRule) => !getCommandIds(rule).some(isCareCommand)

export const getSelectedDeviceId = (device: { selectorValues?: { value?: unknown }[] } | null | undefined) =>
  String(device?.selectorValues?.[0]?.value ?? '')

/** Returns what triggers a rule: a timer, the readings of a device, or a device that goes online or offline. */
export function getCondition({ trigger, terms, branches }: SceneRule) {
  const branchTerms = (branches?.[0]?.when ?? []).flatMap((group) => group.terms ?? [])
  return {
    timer: trigger?.timer,
    deviceId: getSelectedDeviceId(trigger?.device),
    mode: trigger?.device?.operation?.operator ?? 'reportProperty',
    terms: [...(trigger?.terms ?? terms ?? []), ...branchTerms]
      .filter(({ column }) => column)
      .map(({ column, termType, value }): Term => ({ column, termType, value: unwrapValue(value) })),
  }
}

const getPropertyId = (column = '') => column.replace(/^properties\./, '').replace(/\.last$/, '')

/**
 * Whether a reading fulfils one term of a condition. Limits may be numbers or text. With a `tolerance` of 1, the
 * reading may miss the limit by as much as it varies by itself. With -1, it must exceed the limit by that amount.
 */
export function isTermMet({ column, termType, value }: Term, values: DeviceValues, tolerance: -1 | 0 | 1 = 0): boolean {
  const id = getPropertyId(column)
  const reading = values[id]
  const limit = unwrapValue(value)
  const margin = getMaxFluctuation(id) * tolerance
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

/**
 * Checks whether readings meet the condition of a task. A reading near its limit varies a little and could trigger the
 * task all day. So when the reading has gone back only a little (`isNear`), the condition is not met again until the
 * reading exceeds the limit clearly, or has moved away from it before. This also works for two tasks such as "on above
 * 28" and "off below 28".
 */
export function evaluateCondition(
  terms: Term[],
  values: DeviceValues,
  { isMet, isNear }: ConditionState,
): ConditionState {
  const areTermsMet = (tolerance: -1 | 0 | 1) =>
    terms.length > 0 && terms.every((term) => isTermMet(term, values, tolerance))
  const isMetNow = areTermsMet(isNear ? -1 : 0)
  return { isMet: isMetNow, isNear: !isMetNow && !!(isMet || isNear) && areTermsMet(1) }
}

/** Returns three lists, which contain for each minute, hour and weekday whether the timer runs then. Monday is 1. */
const parseTimer = cachePerRecord(({ cron, once, when }: Timer) => {
  const [hour, minute] = (once?.time ?? '').split(':')
  const days = when?.map((day) => day || 7).join() || '?'
  const fields = once ? [minute, hour, days] : (cron ?? '').split(' ').filter((_, i) => [1, 2, 5].includes(i))
  return fields.map((field) => {
    const ranges = field!.split(',').map((piece) => piece.split('-').map(Number))
    const isInRange = (value: number) => ranges.some(([first, last = first]) => value >= first! && value <= last!)
    return Array.from({ length: 60 }, (_, value) => /^[*?]$/.test(field!) || isInRange(value))
  })
})

/** Whether a timer runs in this minute. If summer time skips its hour, it runs an hour later. */
export function isTimerDue(timer: Timer, time: Date): boolean {
  const [minutes, hours, days] = parseTimer(timer)
  if (!days || !minutes![time.getMinutes()] || !days[time.getDay() || 7]) return false
  const hour = time.getHours()
  // When summer time begins, 02:30 doesn't exist, so a timer for 02:30 runs at 03:30.
  const isFirstHourOfSummerTime = () => new Date(time).setHours(hour - 1) === time.getTime()
  return hours![hour]! || (!!hours![hour - 1] && isFirstHourOfSummerTime())
}

/** Whether a rule has the expected form and is short enough to be checked every second. */
export function isValidRule(rule: SceneRule): boolean {
  try {
    const { terms } = getCondition(rule)
    for (const term of terms) isTermMet(term, { [getPropertyId(term.column)]: 0 })
    if (rule.trigger!.type === 'timer') isTimerDue(rule.trigger!.timer!, new Date())
    return Math.max(terms.length, getCommandIds(rule).length) <= MAX_TASK_ITEMS
  } catch {
    return false
  }
}
