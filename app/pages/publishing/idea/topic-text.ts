import { truncateText } from '../../../data/general/characters'

/**
 * Matches a topic in a text: "#" or "＃" and the word after it. Spaces, line breaks and Western punctuation end the
 * word.
 */
const TOPIC = /[#＃][\u4e00-\u9fa5A-Za-z0-9\u3000-\u303f\uff00-\uffef]+/g

/** Returns the topics of a text in their order, without "#". */
export const findTopics = (text: string): string[] => (text.match(TOPIC) ?? []).map((topic) => topic.slice(1))

/** Returns the length of a text without its topics, in UTF-16 units. All lengths in this file have this unit. */
export const getLengthWithoutTopics = (text: string): number => text.replace(TOPIC, '').length

/** Splits a text into parts. Each second part is a topic. */
export const splitAtTopics = (text: string): string[] => text.split(new RegExp(`(${TOPIC.source})`))

export const removeTopicFromText = (text: string, name: string): string =>
  text.replace(TOPIC, (topic) => (topic.slice(1) === name ? '' : topic))

/**
 * Returns the topic that the user is typing: "#" and the word between it and the caret. Returns null if there is none.
 */
export function findTypedTopic(text: string, caret: number): { from: number; to: number; word: string } | null {
  const word = text.slice(0, caret).match(/[#＃]([^#＃ \n]*)$/)?.[1]
  return word === undefined ? null : { from: caret - word.length - 1, to: caret, word }
}

/**
 * Replaces a part of a text. Shortens the added text if the result would be longer than `maxLength`. The returned caret
 * is after the added text.
 */
export function replaceRange(text: string, from: number, to: number, added: string, maxLength: number) {
  const fittingText = truncateText(maxLength - (text.length - (to - from)), added)
  return { text: text.slice(0, from) + fittingText + text.slice(to), caret: from + fittingText.length }
}

/** If a text contains a topic several times, keeps only the last one. Moves the caret with the text. */
function removeDuplicateTopics(text: string, caret: number) {
  const topics = [...text.matchAll(TOPIC)]
  for (const { 0: topic, index } of topics.reverse()) {
    if (!topics.some((match) => match[0] === topic && match.index > index)) continue
    text = text.slice(0, index) + text.slice(index + topic.length)
    if (index < caret) caret -= topic.length
  }
  return { text, caret }
}

/**
 * Completes a deletion: if the user has deleted a part of a topic, removes the rest of it too. `textAfter` is the text
 * after the deletion and `caret` the position of the caret in it.
 */
export function removePartlyDeletedTopics(
  textBefore: string,
  textAfter: string,
  caret: number,
): { text: string; caret: number } {
  const deletionEnd = caret + textBefore.length - textAfter.length
  if (deletionEnd <= caret || textBefore.slice(0, caret) + textBefore.slice(deletionEnd) !== textAfter)
    return { text: textAfter, caret }
  let from = caret
  let to = caret
  for (const { 0: topic, index } of textBefore.matchAll(TOPIC)) {
    const topicEnd = index + topic.length
    const isCut = index < deletionEnd && topicEnd > caret && !(index >= caret && topicEnd <= deletionEnd)
    // If the user has deleted the only "#" in the text, the rest of that topic stays as normal text.
    if (!isCut || !textAfter.includes(topic[0])) continue
    from = Math.min(from, index)
    to = Math.max(to, topicEnd - (deletionEnd - caret))
  }
  if (from === to) return { text: textAfter, caret }
  return removeDuplicateTopics(textAfter.slice(0, from) + textAfter.slice(to), from)
}
