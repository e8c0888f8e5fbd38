import type { SceneRule } from '../../app/data/devices/scene-rule'
import { perRecord } from '../core/per-record'
import { isCare, marginOf, type Values } from './device-simulation'
import type { Comparison } from './scene-records'

/* What a task's rule wants done, and when. `scene-runner.ts` does it. */

type Term = NonNullable<SceneRule['terms']>[number]
type Timer = NonNullable<NonNullable<SceneRule['trigger']>['timer']>

/** Of terms in a task, which are looked at each second, and of what it does. */
const MOST_IN_TASK = 20

/** Values stand plain in some rules and wrapped in others. */
export const unwrap = (value: unknown) =>
  value && typeof value === 'object' && 'value' in value ? (value as { value: unknown }).value : value

/** Everything that a rule wants done. */
export const ordersOf = ({ branches = [], actions = [] }: SceneRule) =>
  [...branches.flatMap((branch) => branch.then ?? []).flatMap((group) => group.actions ?? []), ...actions].flatMap(
    ({ device }) => device ?? [],
  )

export const deedsOf = (rule: SceneRule) =>
  ordersOf(rule).flatMap(({ message }) => [message?.functionId ?? [], Object.keys(message?.properties ?? {})].flat())

/** Whether it only sets how things are. That can be done later or twice; a meal or fresh water cannot. */
export const canWait = (rule: SceneRule) => !deedsOf(rule).some(isCare)

export const deviceIdOf = (device: { selectorValues?: { value?: unknown }[] } | null | undefined) =>
  String(device?.selectorValues?.[0]?.value ?? '')

/** What a rule waits for: a time, readings of a device, or that it comes or goes. */
export function conditionOf({ trigger, terms, branches }: SceneRule) {
  const when = (branches?.[0]?.when ?? []).flatMap((group) => group.terms ?? [])
  return {
    timer: trigger?.timer,
    deviceId: deviceIdOf(trigger?.device),
    mode: trigger?.device?.operation?.operator ?? 'reportProperty',
    terms: [...(trigger?.terms ?? terms ?? []), ...when]
      .filter(({ column }) => column)
      .map(({ column, termType, value }): Term => ({ column, termType, value: unwrap(value) })),
  }
}

const readingOf = (column = '') => column.replace(/^properties\./, '').replace(/\.last$/, '')

/**
 * Whether a reading is as a term wants it; thresholds come as numbers or as text. `leeway` 1 forgives what a reading
 * moves by itself, -1 wants as much more.
 */
export function holds({ column, termType, value }: Term, values: Values, leeway: -1 | 0 | 1 = 0): boolean {
  const id = readingOf(column)
  const reading = values[id]
  const limit = unwrap(value)
  const margin = marginOf(id) * leeway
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
 * Whether readings are as a task wants them. One that hovers at its limit would pass it all day long: after it has gone
 * back a little, it has to pass the limit clearly or to go away first. So "on above 28, off below 28" works as well.
 */
export function compare(terms: Term[], values: Values, { isMet, isNear }: Comparison): Comparison {
  const hold = (leeway: -1 | 0 | 1) => terms.length > 0 && terms.every((term) => holds(term, values, leeway))
  const isMetNow = hold(isNear ? -1 : 0)
  return { isMet: isMetNow, isNear: !isMetNow && !!(isMet || isNear) && hold(1) }
}

/** Minutes, hours and weekdays, from 1 for Monday, each with whether a timer goes off then. */
const timesOf = perRecord(({ cron, once, when }: Timer) => {
  const [hour, minute] = (once?.time ?? '').split(':')
  const days = when?.map((day) => day || 7).join() || '?'
  const fields = once ? [minute, hour, days] : (cron ?? '').split(' ').filter((_, i) => [1, 2, 5].includes(i))
  return fields.map((field) => {
    const ranges = field!.split(',').map((piece) => piece.split('-').map(Number))
    const covers = (value: number) => ranges.some(([first, last = first]) => value >= first! && value <= last!)
    return Array.from({ length: 60 }, (_, value) => /^[*?]$/.test(field!) || covers(value))
  })
})

/** Whether a timer goes off in this minute. In the hour that summer time skips it does so an hour later. */
export function isDue(timer: Timer, time: Date): boolean {
  const [minutes, hours, days] = timesOf(timer)
  if (!days || !minutes![time.getMinutes()] || !days[time.getDay() || 7]) return false
  const hour = time.getHours()
  // There is no 02:30 on that day: `Date` takes it for 03:30.
  const isAfterGap = () => new Date(time).setHours(hour - 1) === time.getTime()
  return hours![hour]! || (!!hours![hour - 1] && isAfterGap())
}

/** Whether a rule has the form that is needed to carry it out, and doesn't take more time than others can spare. */
export function isReadable(rule: SceneRule): boolean {
  try {
    const { terms } = conditionOf(rule)
    for (const term of terms) holds(term, { [readingOf(term.column)]: 0 })
    if (rule.trigger!.type === 'timer') isDue(rule.trigger!.timer!, new Date())
    return Math.max(terms.length, deedsOf(rule).length) <= MOST_IN_TASK
  } catch {
    return false
  }
}
