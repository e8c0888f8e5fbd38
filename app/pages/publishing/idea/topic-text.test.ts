import { expect, test } from 'vitest'
import {
  removePartlyDeletedTopics,
  replaceRange,
  getLengthWithoutTopics,
  findTypedTopic,
  findTopics,
  removeTopicFromText,
} from './topic-text'

test.each([
  ['今天#猫咪', '今天#猫', 4, '今天'],
  ['a #cat b', 'a #ct b', 4, 'a  b'],
  ['x #cat', 'x cat', 2, 'x cat'],
  ['x #cat #dog', 'x cat #dog', 2, 'x  #dog'],
  ['#早安 昨天很累 #猫咪', '#猫咪', 0, '#猫咪'],
  ['今天好累 #猫咪 #狗', '#', 1, '#'],
  ['今天#猫咪 好', '今天#猫', 4, '今天'],
  ['#猫 #猫咪 ', '# #猫咪 ', 1, ' #猫咪 '],
  ['#猫咪', '#狗', 2, '#狗'],
  ['#', '#猫咪', 3, '#猫咪'],
  ['#a#b', '#a#', 3, '#a'],
  ['ab#cd ef#gh', 'ab#ch', 4, 'ab'],
  ['#猫 好的', '#猫 的', 3, '#猫 的'],
  ['好的#猫', '的#猫', 0, '的#猫'],
  // If a topic occurs twice, the last one stays.
  ['#猫 和#猫 还有#狗', '#猫 和#猫 还有#', 10, ' 和#猫 还有'],
])('a user who changes "%s" to "%s" with the caret at %i gets "%s"', (before, after, caretBefore, expected) => {
  const { text, caret } = removePartlyDeletedTopics(before, after, caretBefore)
  expect(text).toBe(expected)
  expect(caret).toBeGreaterThanOrEqual(0)
  expect(caret).toBeLessThanOrEqual(text.length)
})

test('ends a topic at a space, at Western punctuation and at the next "#"', () => {
  expect(findTopics('#猫咪，真可爱 #a#b ＃cat,c #')).toEqual(['猫咪，真可爱', 'a', 'b', 'cat'])
  expect(getLengthWithoutTopics('好#猫咪 的')).toBe(3)
  expect(removeTopicFromText('#猫 #猫咪,＃猫', '猫')).toBe(' #猫咪,')
})

test.each([
  ['今天#猫', 4, { from: 2, to: 4, word: '猫' }],
  ['今天#', 3, { from: 2, to: 3, word: '' }],
  ['今天#猫 好', 6, null],
  ['今天#猫', 1, null],
])('in "%s" with the caret at %i the typed topic is %o', (text, caret, expected) =>
  expect(findTypedTopic(text, caret)).toEqual(expected),
)

test('shortens an added text to the maximum length without cutting characters', () => {
  expect(replaceRange('ab#de', 2, 3, '👨‍👩‍👧x', 9)).toEqual({ text: 'abde', caret: 2 })
  expect(replaceRange('ab#de', 2, 3, 'x👍👍', 8)).toEqual({ text: 'abx👍de', caret: 5 })
})
