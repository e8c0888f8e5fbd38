import { expect, test, vi } from 'vitest'
import { toNotifyTab, toNotifyMessageItem, safeParseCssClass } from './notice'

test.each([
  ['{"bgColor":"#b8b8b8","icon":"ri:flag-line"}', { bgColor: '#b8b8b8', icon: 'ri:flag-line' }],
  ["bgColor: '#b8b8b8', icon: 'ri:flag-line'", { bgColor: '#b8b8b8', icon: 'ri:flag-line' }],
  ["{ bgColor: 'linear(1, 2)', icon: 'ri:flag-line' }", { icon: 'ri:flag-line' }],
  ['null', {}],
  ['', {}],
])('parses the display settings %s', (text, settings) => expect(safeParseCssClass(text)).toEqual(settings))

test('gives the tabs of known types a gradient', () => {
  const getColour = (label: string, cssClass = '') => toNotifyTab({ label, value: '1', cssClass }).bgColor
  expect(getColour('通知公告', '{"bgColor":"#123456"}')).toContain('#50B45A')
  expect(getColour('别的')).toContain('#ff9a56')
  expect(getColour('别的', '{"bgColor":"#123456"}')).toBe('#123456')
})

test('finds the type and title of a notice between users from its text', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2030, 5, 20, 12) })
  const read = (templateTitle: string, templateContent: string, createTime: number) => {
    const { type, title, time } = toNotifyMessageItem({
      id: 1,
      templateType: 2,
      templateTitle,
      templateContent,
      createTime,
      readStatus: false,
    })
    return [type, title, time]
  }
  expect(read('sender', '阿树关注了您', Date.now() - 90_000)).toEqual(['follow', '新增关注', '1分钟前'])
  expect(read('sender', '阿树赞了您', new Date(2030, 2, 7, 9, 5).getTime())).toEqual([
    'like',
    '收到点赞',
    '03-07 09:05',
  ])
  expect(read('', '周末见', new Date(2029, 2, 7, 9, 5).getTime())).toEqual(['activity', '系统通知', '2029-03-07 09:05'])
  vi.useRealTimers()
})
