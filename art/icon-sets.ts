import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'

/** An icon or emoji as its package stores it. */
interface IconData {
  /** SVG markup. */
  body: string
}

const { resolve } = createRequire(import.meta.url)
const getIconSetPath = (setName: string) => resolve(`@iconify-json/${setName}/icons.json`)

/** Returns a function that calls `read` the first time, and returns the same result later. */
function memoize<Value>(read: () => Value) {
  let value: Value | undefined
  return () => (value ??= read())
}

/** Returns all line icons by name. Parsing the file is faster than importing it. */
export const getLineIcons = memoize(
  (): Record<string, IconData> => JSON.parse(readFileSync(getIconSetPath('ri'), 'utf8')).icons,
)

/**
 * Returns the file with all emoji, and the offset at which the data of each emoji begins. The file has 100 MB, so
 * parsing all of it would take seconds, but only a few hundred of its 3,000 emoji are needed. It has one line with the
 * name of an emoji, followed by one line with its markup.
 */
const getEmojiIndex = memoize(() => {
  const fileContent = readFileSync(getIconSetPath('fluent-emoji'))
  const lineStarts = new Map<string, number>()
  for (let start = 0, end = 0; (end = fileContent.indexOf('\n', start)) >= 0; start = end + 1) {
    const [, name] = (end - start < 200 && fileContent.toString('utf8', start, end).match(/^\s*"([\w-]+)": \{$/)) || []
    if (name) lineStarts.set(name, end + 1)
  }
  return { fileContent, lineStarts }
})

/** Returns the drawing of an emoji, or undefined if there is none with that name. */
export function findEmoji(name: string): IconData | undefined {
  const { fileContent, lineStarts } = getEmojiIndex()
  const start = lineStarts.get(name)
  if (start === undefined) return undefined
  const line = fileContent.toString('utf8', start, fileContent.indexOf('\n', start))
  return JSON.parse(`{${line.replace(/,\s*$/, '')}}`)
}
