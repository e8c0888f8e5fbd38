import { truncateText } from '../../../data/general/characters'

/** A topic in a text: a sign and what follows it, up to a blank, a line break or Western punctuation. */
const TOPIC = /[#＃][\u4e00-\u9fa5A-Za-z0-9\u3000-\u303f\uff00-\uffef]+/g

/** The topics of a text in their order, without their signs. */
export const topicsIn = (text: string): string[] => (text.match(TOPIC) ?? []).map((topic) => topic.slice(1))

/** UTF-16 units, like every length here. */
export const lengthWithoutTopics = (text: string): number => text.replace(TOPIC, '').length

/** A text in pieces: what stands at uneven places are its topics. */
export const piecesOf = (text: string): string[] => text.split(new RegExp(`(${TOPIC.source})`))

export const withoutTopic = (text: string, name: string): string =>
  text.replace(TOPIC, (topic) => (topic.slice(1) === name ? '' : topic))

/** The sign and word that end at the caret: somebody is looking for a topic. */
export function topicBefore(text: string, caret: number): { from: number; to: number; word: string } | null {
  const word = text.slice(0, caret).match(/[#＃]([^#＃ \n]*)$/)?.[1]
  return word === undefined ? null : { from: caret - word.length - 1, to: caret, word }
}

/** Puts something into a text in place of what stands between two places; what is too long for it is cut from that. */
export function insert(text: string, from: number, to: number, added: string, longest: number) {
  const fitting = truncateText(longest - (text.length - (to - from)), added)
  return { text: text.slice(0, from) + fitting + text.slice(to), caret: from + fitting.length }
}

/** Of topics that occur twice the last one stays. */
function withoutDoubles(text: string, caret: number) {
  const topics = [...text.matchAll(TOPIC)]
  for (const { 0: topic, index } of topics.reverse()) {
    if (!topics.some((other) => other[0] === topic && other.index > index)) continue
    text = text.slice(0, index) + text.slice(index + topic.length)
    if (index < caret) caret -= topic.length
  }
  return { text, caret }
}

/**
 * What stands after a deletion: a topic that lost a part of itself goes whole, and what else was deleted stays deleted.
 * `caret` is where the field's caret stands afterwards.
 */
export function afterDeletion(before: string, after: string, caret: number): { text: string; caret: number } {
  const end = caret + before.length - after.length
  if (end <= caret || before.slice(0, caret) + before.slice(end) !== after) return { text: after, caret }
  let from = caret
  let to = caret
  for (const { 0: topic, index } of before.matchAll(TOPIC)) {
    const last = index + topic.length
    const isCut = index < end && last > caret && !(index >= caret && last <= end)
    // A word that lost its sign stays, unless another topic stands in the text.
    if (!isCut || !after.includes(topic[0])) continue
    from = Math.min(from, index)
    to = Math.max(to, last - (end - caret))
  }
  if (from === to) return { text: after, caret }
  return withoutDoubles(after.slice(0, from) + after.slice(to), from)
}
