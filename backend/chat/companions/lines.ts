import type { Facts } from './facts'

/** Lines by what they are about. Some texts have topics of their own besides the matters of messages. */
export type Lines = Partial<Record<string, string[]>>

/**
 * Reads lines from a text: "## food drink" begins those about food and drink, one a line. `{name}` stands for a fact;
 * a line is only said when all its facts are known.
 */
export function readLines(text: string): Lines {
  const lines: Lines = {}
  let topics: string[] = []
  for (const line of text.split('\n').map((one) => one.trim())) {
    if (line.startsWith('## ')) topics = line.slice(3).split(' ')
    else if (line) for (const topic of topics) (lines[topic] ??= []).push(line)
  }
  return lines
}

const PLACE = /\{(\w+)\}/g

export const fill = (line: string, facts: Facts) => line.replace(PLACE, (_, name: string) => facts[name] ?? '')

const sentencesOf = (text: string) => text.match(/[^。！？…\n]+/g) ?? []
const escape = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')

/** Chooses lines, none with a sentence that was said lately, whatever numbers stood in it. `said` begins with the oldest. */
export function speaker(facts: Facts, said: string[]) {
  const known = new Set(said.flatMap(sentencesOf).map((one) => one.trim()))
  const patterns = new Map<string, RegExp>()

  function wasTold(sentence: string) {
    if (!sentence.includes('{')) return known.has(sentence.trim())
    let pattern = patterns.get(sentence)
    if (!pattern) {
      pattern = new RegExp(
        `^${sentence
          .trim()
          .split(PLACE)
          .map((part, place) => (place % 2 ? '.+' : escape(part)))
          .join('')}$`,
      )
      patterns.set(sentence, pattern)
    }
    return [...known].some((one) => pattern.test(one))
  }
  const wasSaid = (line: string) => sentencesOf(line).some(wasTold)
  const wasSaidWhole = (text: string) => sentencesOf(text).every(wasTold)
  const isTrue = (line: string) => [...line.matchAll(PLACE)].every(([, name]) => facts[name!])

  function say(line: string | undefined) {
    if (line === undefined) return undefined
    const text = fill(line, facts)
    for (const sentence of sentencesOf(text)) known.add(sentence.trim())
    return text
  }
  const usable = (lines: string[] = []) => lines.filter((line) => isTrue(line) && !wasSaid(line))
  const lastTime = (line: string) =>
    said.findLastIndex((text) => sentencesOf(fill(line, facts)).some((sentence) => text.includes(sentence)))

  return {
    /** Whether there is something true in these lines, said lately or not. */
    isKnown: (lines: string[] = []) => lines.some(isTrue),
    /** The first that fits: the most telling stand first. */
    first: (lines?: string[]) => say(usable(lines)[0]),
    /** What is too important to be left out: said whole, however often. */
    insist: (text: string) => (wasSaidWhole(text) ? `还是那句话：\n${fill(text, facts)}` : say(text)),
    wasSaidWhole,
    /** What has to be done comes again as it is. */
    repeat: (text: string) => fill(text, facts),
    /** When all has been said: what was said longest ago. */
    again: (...lists: (string[] | undefined)[]) =>
      say(
        lists
          .flatMap((lines = []) => lines.filter(isTrue))
          .reduce((best, line) => (lastTime(line) < lastTime(best) ? line : best)),
      )!,
    /** Any of them; of several lists the first that has one left. */
    any(...lists: (string[] | undefined)[]) {
      const lines = lists.map(usable).find(({ length }) => length) ?? []
      return say(lines[Math.floor(Math.random() * lines.length)])
    },
  }
}
