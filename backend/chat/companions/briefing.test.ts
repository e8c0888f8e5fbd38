import { beforeAll, beforeEach, expect, test } from 'vitest'
import { Store } from '../../core/store'
import { newDataDir } from '../../testing'
import { XIAOLIN } from '../../users/accounts'
import { conversationsOf, type Message } from '../conversations'
import { answersTo } from './companion'
import { learnConcerns } from './concerns'

const [CAT, FISH, DOG] = [3, 5, 7]

let store: Store
beforeAll(learnConcerns)
beforeEach(() => void (store = new Store(newDataDir())))

/** Everybody has their say; a number is a pet. Returns what a model would be told of the last message, if anything. */
function briefingAfter(
  petIds: number[],
  ...said: [sender: number, content: string, messageType?: Message['messageType']][]
) {
  const { start, say } = conversationsOf(store)
  const conversation = start(XIAOLIN, petIds, petIds.length > 1)
  const messages = said.map(([sender, content, messageType = 'TEXT']): Message => {
    const name = { [CAT]: '年糕', [FISH]: '泡泡', [DOG]: '可乐' }[sender]
    const from = sender
      ? ({ senderType: 'PET', senderId: sender, senderName: name } as const)
      : ({ senderType: 'USER', senderId: XIAOLIN } as const)
    return say(conversation, { content, messageType, ...from })
  })
  return answersTo(store, conversation, messages.at(-1)!)[0]!.briefing
}

test.each<[isFree: boolean, ...texts: string[]]>([
  [true, '你好'],
  [true, '今天好累'],
  [true, '在干嘛'],
  [true, '桌上那个东西怎么回事'],
  [false, '能吃巧克力吗'],
  [false, '它从昨天开始尿不出来'],
  [false, '该打疫苗了吗'],
  [false, '好累，帮我关灯'],
  [false, '你是AI吗'],
  [false, '我不想活了'],
  [false, '我不想活了', '嗯', '晚安', '早', '下班了', '今天吃火锅', '哈哈', '在干嘛'],
  [
    true,
    '我不想活了',
    '嗯',
    '晚安',
    '早',
    '下班了',
    '吃火锅',
    '哈哈',
    '你好',
    '嗯',
    '早',
    '好',
    '好累',
    '哈哈',
    '在干嘛',
  ],
])('whether a model may answer is %s for the last of %s %s %s', (isFree, ...texts) => {
  const said = texts.map((text): [number, string] => [0, text])
  expect(!!briefingAfter([CAT], ...said)).toBe(isFree)
})

test('a model hears in turns what was said, with names where others speak, and what our own texts know', () => {
  const [system, ...turns] = briefingAfter(
    [CAT, DOG, FISH],
    [CAT, '起床。'],
    [0, '早'],
    [0, '/static/dinner.jpg', 'IMAGE'],
    [DOG, '早！'],
    [CAT, '那是我的。'],
    [CAT, '碗也是。'],
    [0, '年糕你几岁了'],
  )!
  expect(turns).toEqual([
    { role: 'user', content: '早\n[图片]\n可乐：早！' },
    { role: 'assistant', content: '那是我的。\n碗也是。' },
    { role: 'user', content: '年糕你几岁了' },
  ])
  expect(system!.content).toMatch(/^你是年糕（猫，中华田园猫）[^]*不说任何药[^]*\d岁/)
  expect(system!.content).not.toContain('小林')
})
