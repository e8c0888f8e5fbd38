import { expect, test } from 'vitest'
import { parseStickerData } from './sticker-text'

const entry = (index: number, title: string, text = '你好') =>
  `${index}. **【${title}】**配文：${text}下载链接：[点击查看](https://a.cn/${index}.jpg)`
const old = '2. **早安**（表情）配文："太阳\n出来了" 下载链接：http://a.cn/old.jpg 完'

test.each<[string, string, unknown[][]]>([
  [
    'entries on one line, in the order and with the numbers that they have, amid other text',
    `设计说明：1. 可爱${entry(3, ' 早安 ')}${entry(1, '<b>晚安</b>')}---${entry(3, '贴贴')}祝你开心`,
    [
      [3, '早安', '你好', 'https://a.cn/3.jpg'],
      [1, '<b>晚安</b>', '你好', 'https://a.cn/1.jpg'],
      [3, '贴贴', '你好', 'https://a.cn/3.jpg'],
    ],
  ],
  [
    'an entry without its link runs on into the next one',
    `1. **【早安】**配文：起床下载链接：稍后；${entry(2, '晚安')}`,
    [[1, '早安', '起床下载链接：稍后；2. **【晚安】**配文：你好', 'https://a.cn/2.jpg']],
  ],
  ['the older form', `好的\n${old}`, [[2, '早安', '太阳\n出来了', 'http://a.cn/old.jpg']]],
  [
    'only the current form where there are both',
    `${old}\n${entry(1, '晚安')}`,
    [[1, '晚安', '你好', 'https://a.cn/1.jpg']],
  ],
  ['nothing', '抱歉，这张照片里没有宠物。', []],
])('finds %s', (_, answer, stickers) => {
  expect(parseStickerData(answer).map(Object.values)).toEqual(stickers)
})
