import { type Concern, isChat, isDeadly, isGraver, isOfPeople, isQuestion, isUnsure } from './concerns'
import { adviceFor, isSpecial } from './health'
import type { Kind } from './kinds'
import type { Matter } from './matters'
import { GONE, LIVE_WATER, namesPerson } from './signs'

/** What a message is about, the weightiest first, and what it wants help with. */
export interface Reading {
  matters: Matter[]
  concern?: Concern
}

/** What is serious stays over a talk until something else is plainly spoken of; whatever else is said belongs to it. */
export interface Serious {
  concern: Concern
  /** All that was told of it: somebody in need says it bit by bit. */
  told: string[]
  time: number
}

/** For so many messages it lies over the talk. */
const LASTING = 5
/** After so long it has been seen to, or is told anew. */
const PAUSE = 6 * 3_600_000
/** Who says one of these has not turned to anything else. */
const VAGUE: Matter[] = [
  'yes',
  'no',
  'thanks',
  'sorry',
  'why',
  'other',
  'puzzled',
  'picture',
  'sad',
  'afraid',
  'worry',
  'userIll',
]
/** Whoever is in despair, mourns or starves himself needs somebody who listens, whatever he speaks of. */
const LISTENING = ['crisis', 'grief', 'eating']

/** "Not you, the fish tank" ends a false alarm. */
const CORRECTION = /不是(?:说|指)?[你它我](?=[，。！, ]|$)|我[说指]的是/

/** Whether it has to be done at once, and nothing else may come before it. */
export function isPressing({ concern, told, time }: Serious, now: number, kinds: Kind[]): boolean {
  if (now - time > PAUSE) return false
  const need = told.join('，')
  // Who has hurt himself needs more than that.
  if (isOfPeople(concern)) return !LISTENING.includes(concern) || (concern === 'crisis' && isSpecial('despair', need))
  return isDeadly(concern) || kinds.some((kind) => adviceFor(kind, concern, need)?.isUrgent)
}

/** What is serious after a message: the same as before it, unless that tells of something graver or of something else. */
export function goOn(
  before: Serious | undefined,
  text: string,
  { matters, concern }: Reading,
  time: number,
  kinds: Kind[],
): Serious | undefined {
  // A mere doubt lies over nothing.
  const isNews = !isUnsure(concern) && !isQuestion(concern!) && concern !== 'worried'
  const isCorrected = CORRECTION.test(text) && !LISTENING.includes(before?.concern ?? '')
  if (isNews && (!before || isCorrected || isFirst(concern!, text, before)))
    return { concern: concern!, told: [text], time }
  if (!before) return undefined
  const told = [...before.told, text]
  const isUrgent = isPressing(before, time, kinds)
  // A new symptom after a long talk: the poison is still the cause of the vomiting, but an old cold is not.
  if (isNews && told.length > LASTING)
    return isUrgent ? { ...before, told: [told[0]!, text] } : { concern: concern!, told: [text], time }
  // While it presses, nothing is small talk that doesn't sound like it right after the emergency.
  const since = isUrgent ? [told[0]!, text] : told.slice(1)
  const isElse =
    isUnsure(concern) && !VAGUE.includes(matters[0]!) && !LISTENING.includes(before.concern) && isChat(since, kinds)
  return isElse || told.length > LASTING ? undefined : { ...before, told }
}

/** The advice belongs to the gravest that was told. */
function isFirst(concern: Concern, text: string, { concern: before, told }: Serious): boolean {
  // Who cried for help first may say only then that it burns.
  const isVague = before === 'emergency' && !isSpecial(before, told.join('，'))
  const isCloser = isVague && isOfPeople(concern) && !['emergency', 'grief'].includes(concern)
  if (isOfPeople(before)) return isCloser || isGraver(concern, before)
  // Whoever has died needs no vet; but what lies there cold and stiff is warmed before anybody buries it.
  if (concern === 'grief') return GONE.test(text) && before !== 'chilled'
  return isGraver(concern, before) && (!isOfPeople(concern) || namesPerson(text) || LIVE_WATER.test(text))
}

/** How companions speak while it lies over the talk. */
const SHADOWS = ['crisis', 'swindled', 'grief'] as const
export type Shadow = (typeof SHADOWS)[number] | 'danger' | 'help'
export const shadowOf = ({ concern }: Serious): Shadow =>
  SHADOWS.find((one) => one === concern) ?? (isOfPeople(concern) ? 'danger' : 'help')
