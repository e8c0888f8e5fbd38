import { beforeAll, beforeEach, expect, test } from 'vitest'
import { Store } from '../../core/store'
import { createDataDir } from '../../testing'
import { XIAOLIN } from '../../users/accounts'
import { createConversationAccess, type Message } from '../conversations'
import { createAnswers } from './create-answers'
import { trainTopicClassifiers } from './help-topics'

const [CAT, FISH, DOG] = [3, 5, 7]

let store: Store
beforeAll(trainTopicClassifiers)
beforeEach(() => void (store = new Store(createDataDir())))

/**
 * Adds messages to a new conversation and returns the prompt for the answer to the last one. Returns undefined if no
 * language model may answer it. A sender is the id of a pet, or 0 for the user.
 */
function getPromptAfter(
  petIds: number[],
  ...sentMessages: [sender: number, content: string, messageType?: Message['messageType']][]
) {
  const { createConversation: create, addMessage } = createConversationAccess(store)
  const conversation = create(XIAOLIN, petIds, petIds.length > 1)
  const messages = sentMessages.map(([sender, content, messageType = 'TEXT']): Message => {
    const name = { [CAT]: '年糕', [FISH]: '泡泡', [DOG]: '可乐' }[sender]
    const senderFields = sender
      ? ({ senderType: 'PET', senderId: sender, senderName: name } as const)
      : ({ senderType: 'USER', senderId: XIAOLIN } as const)
    return addMessage(conversation, { content, messageType, ...senderFields })
  })
  return createAnswers(store, conversation, messages.at(-1)!)[0]!.prompt
}

test.each<[mayUseModel: boolean, ...texts: string[]]>([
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
])('decides whether a model may answer (%s) after the messages %s %s %s', (mayUseModel, ...texts) => {
  const sentMessages = texts.map((text): [number, string] => [0, text])
  expect(!!getPromptAfter([CAT], ...sentMessages)).toBe(mayUseModel)
})

test('builds a prompt with alternating roles, the names of other companions and the known facts', () => {
  const [system, ...turns] = getPromptAfter(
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
