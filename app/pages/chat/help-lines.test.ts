import { expect, test } from 'vitest'
import { splitAtHelplines } from './help-lines'

test.each([
  ['现在打120，说清楚吃了什么。有危险打110、120', ['120', '110', '120']],
  ['先打110和120，再拨打心理援助热线：12356', ['110', '120', '12356']],
  ['不能出声就发短信到12110', []],
  ['水要120升，缸长110厘米，1月10日送到，订单1201101190', []],
  ['给这顿饭打120分，猫粮打120.5元，打1200也行', []],
  ['打了120块，和110一样，打扫了120次', []],
])('finds the helplines in "%s"', (text, numbers) => {
  const parts = splitAtHelplines(text)
  expect(parts.map((part) => part.text).join('')).toBe(text)
  expect(parts.filter(({ isPhone }) => isPhone).map((part) => part.text)).toEqual(numbers)
})
