export interface Sticker {
  /** As the agent counts them. */
  index: number
  title: string
  text: string
  url: string
}

/* eslint-disable regexp/no-super-linear-move, regexp/no-super-linear-backtracking -- only the agent's answer to one's own photo is read */
const ENTRY = /(\d+)\.\s*\*\*【(.*?)】\*\*配文：(.*?)下载链接：\[点击查看\]\((https?:\/\/[^)]+)\)/g
const OLD_ENTRY = /(\d+)\.\s*\*\*(.*?)\*\*\s*[^\n]*?配文：["']([^"']*)["']\s*下载链接：(https?:\/\/\S+)/g
/* eslint-enable */

const findAll = (entry: RegExp, answer: string): Sticker[] =>
  [...answer.matchAll(entry)].map(([, index, title, text, url]) => ({
    index: Number(index),
    title: title.trim(),
    text: text.trim(),
    url: url.trim(),
  }))

/** The stickers in the agent's answer, which says all kinds of things around them. */
export function parseStickerData(answer: string): Sticker[] {
  const stickers = findAll(ENTRY, answer)
  return stickers.length ? stickers : findAll(OLD_ENTRY, answer)
}
