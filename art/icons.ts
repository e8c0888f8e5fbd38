import { getLineIcons } from './icon-sets'

const lineIcons = Object.entries(getLineIcons())

/** Returns the SVG paths of all line icons whose names begin with a letter. */
const getIconPathData = (firstLetter: string) =>
  Object.fromEntries(
    lineIcons
      .filter(([name]) => name.startsWith(firstLetter))
      .map(([name, { body }]) => [name, body.match(/ d="([^"]+)"/)?.[1]]),
  )

/**
 * Functions that create the icon files, by path. Each first letter has its own file, such as `icons/s.json`, so that
 * the app loads little when the backend sends the name of an icon.
 */
export const iconFiles = Object.fromEntries(
  [...new Set(lineIcons.map(([name]) => name[0]!))].map((letter) => [
    `icons/${letter}.json`,
    () => JSON.stringify(getIconPathData(letter)),
  ]),
)
