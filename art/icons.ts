import { lineIcons } from './sets'

const icons = Object.entries(lineIcons())

/** The outlines of all icons whose name begins with this letter. */
const outlines = (letter: string) =>
  Object.fromEntries(
    icons
      .filter(([name]) => name.startsWith(letter))
      .map(([name, { body }]) => [name, body.match(/ d="([^"]+)"/)?.[1]]),
  )

/** One file for each first letter, such as `icons/s.json`: an icon that the backend names costs little. */
export const iconFiles = Object.fromEntries(
  [...new Set(icons.map(([name]) => name[0]!))].map((letter) => [
    `icons/${letter}.json`,
    () => JSON.stringify(outlines(letter)),
  ]),
)
