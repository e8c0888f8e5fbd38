const segmenter = 'Segmenter' in Intl ? new Intl.Segmenter('zh', { granularity: 'grapheme' }) : null

/**
 * Splits a text into characters as users see them. An emoji is one character, even if it consists of several code
 * points.
 */
export const splitCharacters = (text: string): string[] =>
  segmenter ? Array.from(segmenter.segment(text), ({ segment }) => segment) : [...text]

/** Shortens a text to at most `maxLength` UTF-16 code units, without cutting a character in half. */
export function truncateText(maxLength: number, text: string): string {
  let result = ''
  for (const character of splitCharacters(text)) {
    if (result.length + character.length > maxLength) break
    result += character
  }
  return result
}
