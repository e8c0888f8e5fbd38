import { setImmediate as others } from 'node:timers/promises'

/** What a text may be about, with the probability of each; the likeliest first. */
export type Reading = [subject: string, share: number][]
export type Reader = (text: string) => Reading

/** The signs that a text shows: places in the table of weights, and how much each counts. */
interface Signs {
  rows: number[]
  values: number[]
}

const ROUNDS = 4
const PACE = 4
/** How much slower than the rest the frequency of the subjects is learnt. */
const FREQUENCY_PACE = 0.1
/** Senses tell more than characters do. */
const SENSE = 2
/** Errors below it teach nothing. */
const TRIFLE = 0.003
/** Of an English word only so many letters count: "vomits" and "vomiting" are one. */
const STEM = 5
/** ms of learning after which whoever else waits has a turn. */
const SLICE = 5

/** Characters or words and pairs of them, `^` and `$` being the ends. */
function pairsIn(text: string): string[] {
  const plain = text.replace(/\d+(?:\.\d+)?/g, '0').replace(/[^\p{L}\p{N}＿]+/gu, ' ')
  const units = ['^', ...(plain.match(/[a-z]+|./gu) ?? []).map((unit) => unit.slice(0, STEM)), '$']
  return units.flatMap((unit, place) => [unit, unit + (units[place + 1] ?? '')])
}

/** As good as chance, but always the same for a text. */
function lotOf(text: string): number {
  let lot = 1
  for (const letter of text) lot = (lot * 48271 + letter.codePointAt(0)! * 7919) % 2147483647
  return lot
}

/**
 * Mixes examples, which stand together by their subjects: a reader forgets what it has not met for long. A new one
 * leaves the others in their order, and so what they have taught.
 */
const mix = <T extends readonly [string, string]>(examples: T[]): T[] =>
  examples
    .map((example) => ({ example, lot: lotOf(example[1]) }))
    .sort((one, other) => one.lot - other.lot)
    .map(({ example }) => example)

/** Lets others have their turn in between. */
function inTurns() {
  let begun = performance.now()
  return async () => {
    if (performance.now() - begun < SLICE) return
    await others()
    begun = performance.now()
  }
}

/**
 * Learns from examples to tell what a text is about: softmax regression over characters, pairs of them, and the senses
 * of its words. Takes a second or two; the same examples always make the same reader.
 */
export async function learn(given: (readonly [subject: string, text: string])[], senses: RegExp[]): Promise<Reader> {
  const examples = mix(given)
  const pause = inTurns()
  const subjects = [...new Set(examples.map(([subject]) => subject))]
  const size = subjects.length
  const namesIn = (text: string) => [
    ...new Set([...pairsIn(text), ...senses.flatMap((words, place) => (words.test(text) ? `#${place}` : []))]),
  ]
  const named: string[][] = []
  const times = new Map<string, number>()
  for (const [, text] of examples) {
    const names = namesIn(text)
    named.push(names)
    for (const name of names) times.set(name, (times.get(name) ?? 0) + 1)
    await pause()
  }
  /** What is rare tells more. */
  const known = new Map(
    [...times].map(([name, count], place) => [
      name,
      {
        row: place * size,
        worth: Math.sqrt(Math.log(1 + examples.length / count)) * (name.startsWith('#') ? SENSE : 1),
      },
    ]),
  )
  const weights = new Float32Array(known.size * size)
  const usual = new Float32Array(size)

  function signsOf(names: string[]): Signs {
    const found = names.flatMap((name) => known.get(name) ?? [])
    const length = Math.hypot(...found.map(({ worth }) => worth)) || 1
    return { rows: found.map(({ row }) => row), values: found.map(({ worth }) => worth / length) }
  }

  function sharesFor({ rows, values }: Signs): Float32Array {
    const shares = usual.slice()
    for (let sign = 0; sign < rows.length; sign++) {
      const row = rows[sign]!
      const value = values[sign]!
      for (let subject = 0; subject < size; subject++) shares[subject]! += weights[row + subject]! * value
    }
    const highest = Math.max(...shares)
    let sum = 0
    for (let subject = 0; subject < size; subject++) sum += shares[subject] = Math.exp(shares[subject]! - highest)
    for (let subject = 0; subject < size; subject++) shares[subject]! /= sum
    return shares
  }

  const lessons: (Signs & { right: number })[] = []
  for (const [place, [subject]] of examples.entries()) {
    lessons.push({ ...signsOf(named[place]!), right: subjects.indexOf(subject) })
    await pause()
  }
  for (let round = 0; round < ROUNDS; round++) {
    const pace = PACE * (1 - round / ROUNDS)
    for (const { right, ...signs } of lessons) {
      const errors = sharesFor(signs)
      errors[right]! -= 1
      for (let subject = 0; subject < size; subject++) {
        const step = pace * errors[subject]!
        if (Math.abs(errors[subject]!) < TRIFLE) continue
        usual[subject]! -= step * FREQUENCY_PACE
        for (let sign = 0; sign < signs.rows.length; sign++)
          weights[signs.rows[sign]! + subject]! -= step * signs.values[sign]!
      }
      await pause()
    }
  }

  return (text) =>
    [...sharesFor(signsOf(namesIn(text)))]
      .map((share, place): Reading[number] => [subjects[place]!, share])
      .sort(([, a], [, b]) => b - a)
}
