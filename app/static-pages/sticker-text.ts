export interface Sticker {
  /** Number of the sticker in the AI's reply. */
  index: number
  title: string
  text: string
  url: string
}

/* eslint-disable regexp/no-super-linear-move, regexp/no-super-linear-backtracking -- the text is the AI's reply to the user's own photo, so nobody can attack others with it */
const STICKER_PATTERN = /(\d+)\.\s*\*\*【(.*?)】\*\*配文：(.*?)下载链接：\[点击查看\]\((https?:\/\/[^)]+)\)/g
const OLD_STICKER_PATTERN = /(\d+)\.\s*\*\*(.*?)\*\*\s*[^\n]*?配文：["']([^"']*)["']\s*下载链接：(https?:\/\/\S+)/g
/* eslint-enable */

const findStickers = (pattern: RegExp, reply: string): Sticker[] =>
  [...reply.matchAll(pattern)].map(([, index, title, text, url]) => ({
    index: Number(index),
    title: title.trim(),
    text: text.trim(),
    url: url.trim(),
  }))

/** Finds the stickers in a reply of the AI, which also contains other text. */
export function parseStickerData(reply: string): Sticker[] {
  const stickers = findStickers(STICKER_PATTERN, reply)
  return stickers.length ? stickers : findStickers(OLD_STICKER_PATTERN, reply)
}
