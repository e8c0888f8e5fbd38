import type { Facts } from './facts'

/** Lines of text by topic. A topic is a `MessageTopic`, a `HelpTopic` or a name that only one module uses. */
export type LinesByTopic = Partial<Record<string, string[]>>

/**
 * Parses a text with headings. The lines below "## food drink" belong to the topics `food` and `drink`. `{name}` is a
 * placeholder for a fact. A line can only be used if all its facts are known.
 */
export function parseLines(text: string): LinesByTopic {
  const lines: LinesByTopic = {}
  let topics: string[] = []
  for (const line of text.split('\n').map((line) => line.trim())) {
    if (line.startsWith('## ')) topics = line.slice(3).split(' ')
    else if (line) for (const topic of topics) (lines[topic] ??= []).push(line)
  }
  return lines
}

const PLACEHOLDER = /\{(\w+)\}/g

export const fillPlaceholders = (line: string, facts: Facts) =>
  line.replace(PLACEHOLDER, (_, name: string) => facts[name] ?? '')

const splitSentences = (text: string) => text.match(/[^。！？…\n]+/g) ?? []
const escapeRegExp = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')

/**
 * Creates an object that chooses the lines for an answer and fills their placeholders. It avoids sentences that
 * companions have used recently, also if they contained other facts. `previousTexts` begins with the oldest.
 */
export function createLinePicker(facts: Facts, previousTexts: string[]) {
  const usedSentences = new Set(previousTexts.flatMap(splitSentences).map((sentence) => sentence.trim()))
  const patternsBySentence = new Map<string, RegExp>()

  function hasUsedSentence(sentence: string) {
    if (!sentence.includes('{')) return usedSentences.has(sentence.trim())
    let pattern = patternsBySentence.get(sentence)
    if (!pattern) {
      pattern = new RegExp(
        `^${sentence
          .trim()
          .split(PLACEHOLDER)
          .map((part, index) => (index % 2 ? '.+' : escapeRegExp(part)))
          .join('')}$`,
      )
      patternsBySentence.set(sentence, pattern)
    }
    return [...usedSentences].some((sentence) => pattern.test(sentence))
  }
  const hasUsedAnySentence = (line: string) => splitSentences(line).some(hasUsedSentence)
  const hasUsedAllSentences = (text: string) => splitSentences(text).every(hasUsedSentence)
  const canFillPlaceholders = (line: string) => [...line.matchAll(PLACEHOLDER)].every(([, name]) => facts[name!])

  function fillPlaceholdersAndMarkUsed(line: string | undefined) {
    if (line === undefined) return undefined
    const text = fillPlaceholders(line, facts)
    for (const sentence of splitSentences(text)) usedSentences.add(sentence.trim())
    return text
  }
  const getUnusedLines = (lines: string[] = []) =>
    lines.filter((line) => canFillPlaceholders(line) && !hasUsedAnySentence(line))
  const findLastUse = (line: string) =>
    previousTexts.findLastIndex((text) =>
      splitSentences(fillPlaceholders(line, facts)).some((sentence) => text.includes(sentence)),
    )

  return {
    /** Whether all facts that a line contains are known, for at least one line. It may have been used recently. */
    canFillAnyLine: (lines: string[] = []) => lines.some(canFillPlaceholders),
    /** Returns the first unused line. For lists that begin with the most informative line. */
    pickFirst: (lines?: string[]) => fillPlaceholdersAndMarkUsed(getUnusedLines(lines)[0]),
    /**
     * Fills a text that is too important to leave out. If it was used recently, it begins with "As I said:" in Chinese.
     */
    fillAdvicePlaceholders: (text: string) =>
      hasUsedAllSentences(text) ? `还是那句话：\n${fillPlaceholders(text, facts)}` : fillPlaceholdersAndMarkUsed(text),
    hasUsedAllSentences,
    /** Fills a text without checking whether it was used recently. */
    fillPlaceholders: (text: string) => fillPlaceholders(text, facts),
    /** Returns the line that was used longest ago. For cases in which there must be an answer. */
    pickLeastRecentlyUsed: (...lists: (string[] | undefined)[]) =>
      fillPlaceholdersAndMarkUsed(
        lists
          .flatMap((lines = []) => lines.filter(canFillPlaceholders))
          .reduce((oldestLine, line) => (findLastUse(line) < findLastUse(oldestLine) ? line : oldestLine)),
      )!,
    /** Returns a random unused line from the first list that has one. */
    pickRandom(...lists: (string[] | undefined)[]) {
      const lines = lists.map(getUnusedLines).find(({ length }) => length) ?? []
      return fillPlaceholdersAndMarkUsed(lines[Math.floor(Math.random() * lines.length)])
    },
  }
}
