const BLOCK = 'p|h[1-6]|ul|ol|li|table|thead|tbody|tr|td|th|blockquote|figure|figcaption|pre|div|hr|br|img'
const TAG = `/?(?:${BLOCK}|a|b|code|em|i|s|span|strong|sub|sup|u|script|style|iframe|svg|form|input)(?=[\\s/>])`

const REAL_TAG = new RegExp(`<${TAG}[^<>]*>`, 'i')
const STRAY_BRACKET = new RegExp(`<(?!${TAG}|!--)`, 'gi')
/** Line breaks beside these only arrange the source. */
const ARRANGED = new RegExp(`(</?(?:${BLOCK})(?=[\\s/>])[^<>]*>)\\s*\\n\\s*|\\s*\\n\\s*(?=</?(?:${BLOCK})[\\s/>])`, 'gi')

const unescape = (text: string) =>
  text
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&quot;', '"')
    .replaceAll('&#39;', "'")
    .replaceAll('&amp;', '&')

/** What somebody has written, as one line or two of a list: without tags and line breaks. */
export const plainText = (html: string): string =>
  unescape(html.replace(/<[^>]*>/g, ''))
    .replace(/(?:&nbsp;|\s)+/g, ' ')
    .trim()

/**
 * The HTML of an article, for `RichText`. Some articles come with their tags escaped, some are plain text with line
 * breaks. A "<" that begins no tag is a character like any other: "KH<GH" costs nothing of what follows.
 */
export function articleHtml(content: string): string {
  const html = REAL_TAG.test(content) ? content : unescape(content)
  return html.replace(STRAY_BRACKET, '&lt;').replace(ARRANGED, '$1').replace(/\r?\n/g, '<br/>')
}
