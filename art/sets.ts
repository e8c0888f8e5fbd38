import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'

interface Drawing {
  body: string
}

const { resolve } = createRequire(import.meta.url)
const pathOf = (set: string) => resolve(`@iconify-json/${set}/icons.json`)

/** Reads something when it is first needed, and once. */
function once<Value>(read: () => Value) {
  let value: Value | undefined
  return () => (value ??= read())
}

/** Line icons by name. Read as text: to import them takes longer. */
export const lineIcons = once((): Record<string, Drawing> => JSON.parse(readFileSync(pathOf('ri'), 'utf8')).icons)

/**
 * Where each figure's line begins. The set has a hundred megabytes and a line for each drawing, below one with its name:
 * to read it as JSON takes seconds, and a few hundred of its ten thousand lines are needed.
 */
const figures = once(() => {
  const text = readFileSync(pathOf('fluent-emoji'))
  const places = new Map<string, number>()
  for (let start = 0, end = 0; (end = text.indexOf('\n', start)) >= 0; start = end + 1) {
    const [, name] = (end - start < 200 && text.toString('utf8', start, end).match(/^\s*"([\w-]+)": \{$/)) || []
    if (name) places.set(name, end + 1)
  }
  return { text, places }
})

/** A coloured figure: an animal, a plant, a thing. */
export function figure(name: string): Drawing | undefined {
  const { text, places } = figures()
  const start = places.get(name)
  if (start === undefined) return undefined
  const line = text.toString('utf8', start, text.indexOf('\n', start))
  return JSON.parse(`{${line.replace(/,\s*$/, '')}}`)
}
