const BLOCK = 'p|h[1-6]|ul|ol|li|table|thead|tbody|tr|td|th|blockquote|figure|figcaption|pre|div|hr|br|img'
const TAG = `/?(?:${BLOCK}|a|b|code|em|i|s|span|strong|sub|sup|u|script|style|iframe|svg|form|input)(?=[\\s/>])`

const REAL_TAG = new RegExp(`<${TAG}[^<>]*>`, 'i')
const STRAY_BRACKET = new RegExp(`<(?!${TAG}|!--)`, 'gi')
const BLOCK_TAG = new RegExp(`^</?(?:${BLOCK})[\\s/>]`, 'i')

const unescape = (text: string) =>
  text
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&quot;', '"')
    .replaceAll('&#39;', "'")
    .replaceAll('&amp;', '&')

/** What somebody has written, as one line or two of a list: without tags and line breaks. */
export const plainText = (html: string): string =>
  unescape(html.replace(/<[^<>]*>/g, ''))
    .replace(/(?:&nbsp;|\s)+/g, ' ')
    .trim()

/** Line breaks beside a block only arrange the source. */
function withoutArrangement(html: string): string {
  // Every second part is a tag. One expression for all of it would take hours for a text made of line breaks.
  const parts = html.split(/(<[^<>]*>)/)
  const isBlockAt = (place: number) => BLOCK_TAG.test(parts[place] ?? '')
  return parts
    .map((part, place) => {
      if (place % 2) return part
      const text = isBlockAt(place - 1) && /^\s*\n/.test(part) ? part.trimStart() : part
      const end = text.slice(text.trimEnd().length)
      return isBlockAt(place + 1) && end.includes('\n') ? text.trimEnd() : text
    })
    .join('')
}

/**
 * The HTML of an article, for `RichText`. Some articles come with their tags escaped, some are plain text with line
 * breaks. A "<" that begins no tag is a character like any other: "KH<GH" costs nothing of what follows.
 */
export function articleHtml(content: string): string {
  const html = REAL_TAG.test(content) ? content : unescape(content)
  return withoutArrangement(html.replace(STRAY_BRACKET, '&lt;')).replace(/\r?\n/g, '<br/>')
}
