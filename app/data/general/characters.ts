const segmenter = 'Segmenter' in Intl ? new Intl.Segmenter('zh', { granularity: 'grapheme' }) : null

/** A text's characters as a reader counts them: an emoji is one, however many parts it is written with. */
export const charactersOf = (text: string): string[] =>
  segmenter ? Array.from(segmenter.segment(text), ({ segment }) => segment) : [...text]

/** As much of a text as fits into so many UTF-16 units; no character is cut in half. */
export function cutTo(length: number, text: string): string {
  let fitting = ''
  for (const character of charactersOf(text)) {
    if (fitting.length + character.length > length) break
    fitting += character
  }
  return fitting
}
