import { XIAOLIN } from '../users/accounts'
import type { Conversation, Message } from './conversations'

/* Sample conversations between the sample user 小林 and her companions. */

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

const [FACAI, SUNFLOWER, NIANGAO, MOCHA, PAOPAO, BLUE, KELE] = [1, 2, 3, 4, 5, 6, 7] as const
const NAMES: Record<number, string> = {
  [FACAI]: '发财',
  [SUNFLOWER]: '小太阳',
  [NIANGAO]: '年糕',
  [MOCHA]: '抹茶',
  [PAOPAO]: '泡泡',
  [BLUE]: '小蓝',
  [KELE]: '可乐',
}

interface SampleConversation {
  petIds: number[]
  /** Milliseconds since the last message. */
  lastMessageAge: number
  /** Number of unread messages at the end. */
  unreadCount?: number
  pinned?: boolean
  mute?: boolean
  /** The messages, each with the id of the pet that sent it, or 0 for the user. */
  messages: [petId: number, content: string][]
}

const PICTURE_FOLDER = '/static/sample/'

const SAMPLE_CONVERSATIONS: SampleConversation[] = [
  {
    petIds: [NIANGAO],
    lastMessageAge: 4 * MINUTE,
    unreadCount: 2,
    pinned: true,
    messages: [
      [0, '晚安年糕'],
      [NIANGAO, '晚安。床的中间是我的，你看着办。'],
      [0, `${PICTURE_FOLDER}moment/dinner.jpg`],
      [NIANGAO, '我在监督它上班。'],
      [0, '早饭不是刚吃过吗？'],
      [NIANGAO, '那是上一顿。'],
      [NIANGAO, '这一顿还没开始呢，我已经在碗边坐好，尾巴也摆整齐了，就差你了。'],
    ],
  },
  {
    petIds: [KELE],
    lastMessageAge: 32 * MINUTE,
    unreadCount: 3,
    messages: [
      [0, '可乐，在爸妈家乖不乖'],
      [KELE, '乖！我把拖鞋都排好了！排在我的窝里！'],
      [KELE, '爸爸说周末有人来！'],
      [KELE, '你周末来爸妈家吗？我把球放门口了，你一进门就能看见！'],
    ],
  },
  {
    petIds: [NIANGAO, KELE, MOCHA, PAOPAO],
    lastMessageAge: 47 * MINUTE,
    unreadCount: 1,
    mute: true,
    messages: [
      [0, '大家今天怎么样'],
      [KELE, '很好！超级好！特别好！'],
      [NIANGAO, '可乐说得太多了，重点是开饭。'],
      [MOCHA, '天还亮着呢，你们小声一点。'],
    ],
  },
  {
    petIds: [PAOPAO],
    lastMessageAge: 2 * HOUR,
    messages: [
      [0, '泡泡，今天怎么样'],
      [PAOPAO, '今天的鱼食晚了四分钟，全缸都知道了。'],
    ],
  },
  { petIds: [MOCHA], lastMessageAge: 9 * HOUR, messages: [[MOCHA, '我醒了。你怎么睡了？']] },
  {
    petIds: [BLUE],
    lastMessageAge: 30 * HOUR,
    messages: [
      [0, '小蓝在想什么'],
      [BLUE, '刚才想跟你说什么来着……水很舒服。'],
    ],
  },
  {
    petIds: [FACAI],
    lastMessageAge: 3 * DAY,
    messages: [
      [0, '这周还要浇水吗'],
      [FACAI, '不用，土里还是湿的。新叶子你看到了吗？帮我擦擦就好。'],
    ],
  },
  {
    petIds: [FACAI, SUNFLOWER],
    lastMessageAge: 4 * DAY,
    messages: [
      [0, '这几天都是阴天'],
      [SUNFLOWER, '我朝着灯转了一天，它没有理我。'],
      [FACAI, '不急，太阳明天还来。'],
    ],
  },
  { petIds: [SUNFLOWER], lastMessageAge: 8 * DAY, messages: [[0, `${PICTURE_FOLDER}photo/balcony-in-bloom.jpg`]] },
]

const toConversationId = (index: number) => index + 1
const buildMessageId = (conversationIndex: number, messageIndex: number) =>
  toConversationId(conversationIndex) * 100 + messageIndex

export const createSampleConversations = (): Conversation[] =>
  SAMPLE_CONVERSATIONS.map(
    ({ petIds, lastMessageAge, unreadCount = 0, pinned = false, mute = false, messages }, index) => ({
      id: toConversationId(index),
      owner: XIAOLIN,
      petIds: petIds,
      isGroup: petIds.length > 1,
      pinned,
      mute,
      readUpTo: buildMessageId(index, messages.length - 1 - unreadCount),
      createTime: Date.now() - lastMessageAge - 30 * DAY,
    }),
  )

export const createSampleMessages = (): Message[] =>
  SAMPLE_CONVERSATIONS.flatMap(({ lastMessageAge, messages }, conversationIndex) =>
    messages.map(([petId, content], messageIndex): Message => ({
      id: buildMessageId(conversationIndex, messageIndex),
      conversationId: toConversationId(conversationIndex),
      owner: XIAOLIN,
      content,
      messageType: content.startsWith(PICTURE_FOLDER) ? 'IMAGE' : 'TEXT',
      senderType: petId ? 'PET' : 'USER',
      senderId: petId || XIAOLIN,
      ...(petId && { senderName: NAMES[petId] }),
      sendTime: Date.now() - lastMessageAge - (messages.length - 1 - messageIndex) * 2 * MINUTE,
    })),
  )
