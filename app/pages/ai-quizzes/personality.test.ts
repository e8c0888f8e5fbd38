import { expect, test } from 'vitest'
import { getPersonalityDimensions, normalizeQuestion, normalizeResult } from './personality'

test('converts questions with older field names', () => {
  const question = { id: 12, question: '哪个？', options: [{ id: 5, title: '这个', letter: '甲' }, { text: '那个' }] }
  expect(normalizeQuestion(question)).toMatchObject({
    type: 'Radio',
    title: '哪个？',
    children: [
      { id: 5, title: '这个', letter: '甲' },
      { id: '12_1', title: '那个', letter: 'B' },
    ],
  })
})

test.each([
  ['a text', '安静的人', { petName: '专属性格宠物', nickname: '灵魂匹配已完成', score: '—', reason: '安静的人' }],
  [
    'a list of recommendations',
    { advice: [{ name: '猫', reason: '因为', score: 0 }] },
    { petName: '猫', reason: '因为', score: 0 },
  ],
  [
    'an object with a match',
    { match: { title: '狗', matchNote: '好' }, score: '' },
    { petName: '狗', nickname: '好', score: '—' },
  ],
])('converts a result from %s', (_, rawResult, result) => expect(normalizeResult(rawResult)).toMatchObject(result))

test.each<[string, object, [string, string, string, string][]]>([
  [
    'scores',
    { dimensionScores: { S1: 7, S2: 6, X: '5', E1: null }, dimensionNames: { S2: '清晰' } },
    [
      ['S1 自尊自信', '7分', 'high', '高倾向'],
      ['S2 清晰', '6分', 'medium', '中立'],
      ['X X', '5分', 'low', '低倾向'],
      ['E1 依恋安全感', '低倾向', 'low', '低倾向'],
    ],
  ],
  ['tendencies', { tendencies: { E1: 'negative' } }, [['E1 依恋安全感', '低倾向', 'low', '低倾向']]],
  [
    'objects, whose score does not change the level',
    { dimensions: { S1: { level: 'high', score: 9 }, S2: { level: 'L', description: '慢慢来' } } },
    [
      ['S1 自尊自信', '9分', 'medium', '中立'],
      ['S2 自我清晰度', '低倾向', 'low', '慢慢来'],
    ],
  ],
  [
    'a list',
    { dimensions: [{ dimensionCode: 'Z9', dimensionName: '新', level: 'H' }, { dimensionCode: 'A1' }] },
    [
      ['Z9 新', '高倾向', 'high', '高倾向'],
      ['A1 世界观倾向', '中立', 'medium', '中立'],
    ],
  ],
])('creates list items from dimensions that are sent as %s', (_, rawResult, expectedItems) => {
  const displayedItems = getPersonalityDimensions(normalizeResult(rawResult))
  expect(
    displayedItems.map((item) => [`${item.key} ${item.name}`, item.scoreText, item.level, item.statusText]),
  ).toEqual(expectedItems)
})
