const BLOCK = 'p|h[1-6]|ul|ol|li|table|thead|tbody|tr|td|th|blockquote|figure|figcaption|pre|div|hr|br|img'
const TAG = `/?(?:${BLOCK}|a|b|code|em|i|s|span|strong|sub|sup|u|script|style|iframe|svg|form|input)(?=[\\s/>])`

const REAL_TAG = new RegExp(`<${TAG}[^<>]*>`, 'i')
const STRAY_BRACKET = new RegExp(`<(?!${TAG}|!--)`, 'gi')
const BLOCK_TAG = new RegExp(`^</?(?:${BLOCK})[\\s/>]`, 'i')

const unescapeHtml = (text: string) =>
  text
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&quot;', '"')
    .replaceAll('&#39;', "'")
    .replaceAll('&amp;', '&')

/** Converts HTML into plain text without line breaks, for example for lists. */
export const toPlainText = (html: string): string =>
  unescapeHtml(html.replace(/<[^<>]*>/g, ''))
    .replace(/(?:&nbsp;|\s)+/g, ' ')
    .trim()

/**
 * Removes line breaks next to block tags, because they only structure the HTML source and are not meant to be visible.
 */
function removeSourceLineBreaks(html: string): string {
  // Every second part is a tag. The text is split, because one regular expression for everything could take hours for a
  // text that consists of line breaks.
  const parts = html.split(/(<[^<>]*>)/)
  const isBlockTagAt = (index: number) => BLOCK_TAG.test(parts[index] ?? '')
  return parts
    .map((part, index) => {
      if (index % 2) return part
      const text = isBlockTagAt(index - 1) && /^\s*\n/.test(part) ? part.trimStart() : part
      const end = text.slice(text.trimEnd().length)
      return isBlockTagAt(index + 1) && end.includes('\n') ? text.trimEnd() : text
    })
    .join('')
}

/**
 * Converts the content of an article into HTML for `RichText`. Some articles have escaped tags, and some are plain text
 * with line breaks. A "<" that doesn't start a tag is escaped. Otherwise the text after it would disappear, for example
 * in "KH<GH".
 */
export function toArticleHtml(content: string): string {
  const html = REAL_TAG.test(content) ? content : unescapeHtml(content)
  return removeSourceLineBreaks(html.replace(STRAY_BRACKET, '&lt;')).replace(/\r?\n/g, '<br/>')
}
