/*
 * Runs `parseStickerData` on sample replies; each row holds a case name, the reply and the
 * expected values.
 */
import { expect, test } from 'vitest'
import { parseStickerData } from './sticker-text'

/**
 * Builds an entry in the current format, with the number repeated in the link.
 */
const entry = (index: number, title: string, text = '你好') =>
  `${index}. **【${title}】**配文：${text}下载链接：[点击查看](https://a.cn/${index}.jpg)`
/**
 * The line break tests quoted text over two lines, and the last word must stay out of the link.
 */
const old = '2. **早安**（表情）配文："太阳\n出来了" 下载链接：http://a.cn/old.jpg 完'

test.each<[string, string, unknown[][]]>([
  [
    'several stickers on one line, among other text, in their order and with their numbers',
    `设计说明：1. 可爱${entry(3, ' 早安 ')}${entry(1, '<b>晚安</b>')}---${entry(3, '贴贴')}祝你开心`,
    [
      [3, '早安', '你好', 'https://a.cn/3.jpg'],
      [1, '<b>晚安</b>', '你好', 'https://a.cn/1.jpg'],
      [3, '贴贴', '你好', 'https://a.cn/3.jpg'],
    ],
  ],
  [
    'one sticker if the first of two has no link',
    `1. **【早安】**配文：起床下载链接：稍后；${entry(2, '晚安')}`,
    [[1, '早安', '起床下载链接：稍后；2. **【晚安】**配文：你好', 'https://a.cn/2.jpg']],
  ],
  ['a sticker in the older format', `好的\n${old}`, [[2, '早安', '太阳\n出来了', 'http://a.cn/old.jpg']]],
  [
    'only stickers in the current format if there are both',
    `${old}\n${entry(1, '晚安')}`,
    [[1, '晚安', '你好', 'https://a.cn/1.jpg']],
  ],
  ['no stickers in other text', '抱歉，这张照片里没有宠物。', []],
])('finds %s', (_, reply, stickers) => {
  // Compares values by position, so the parser must create its properties in the order index,
  // title, text, url.
  expect(parseStickerData(reply).map(Object.values)).toEqual(stickers)
})
