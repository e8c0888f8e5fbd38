import { expect, test } from 'vitest'
import { afterDeletion, insert, lengthWithoutTopics, topicBefore, topicsIn, withoutTopic } from './topic-text'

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
  // Of two that are alike the last one stays.
  ['#猫 和#猫 还有#狗', '#猫 和#猫 还有#', 10, ' 和#猫 还有'],
])('"%s" cut to "%s" at %i leaves "%s"', (before, after, caret, wanted) => {
  const { text, caret: now } = afterDeletion(before, after, caret)
  expect(text).toBe(wanted)
  expect(now).toBeGreaterThanOrEqual(0)
  expect(now).toBeLessThanOrEqual(text.length)
})

test('a topic ends at a blank, at Western punctuation and at the next sign', () => {
  expect(topicsIn('#猫咪，真可爱 #a#b ＃cat,c #')).toEqual(['猫咪，真可爱', 'a', 'b', 'cat'])
  expect(lengthWithoutTopics('好#猫咪 的')).toBe(3)
  expect(withoutTopic('#猫 #猫咪,＃猫', '猫')).toBe(' #猫咪,')
})

test.each([
  ['今天#猫', 4, { from: 2, to: 4, word: '猫' }],
  ['今天#', 3, { from: 2, to: 3, word: '' }],
  ['今天#猫 好', 6, null],
  ['今天#猫', 1, null],
])('in "%s" at %i somebody looks for %o', (text, caret, wanted) => expect(topicBefore(text, caret)).toEqual(wanted))

test('what is too long for a text is cut between characters, and nothing else goes', () => {
  expect(insert('ab#de', 2, 3, '👨‍👩‍👧x', 9)).toEqual({ text: 'abde', caret: 2 })
  expect(insert('ab#de', 2, 3, 'x👍👍', 8)).toEqual({ text: 'abx👍de', caret: 5 })
})
