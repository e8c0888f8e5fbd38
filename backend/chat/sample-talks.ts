import { XIAOLIN } from '../users/accounts'
import type { Conversation, Message } from './conversations'

/* What 小林 and her animals have said to each other lately. */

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

interface Talk {
  pets: number[]
  /** How long ago the last message came. */
  ago: number
  /** Messages at the end that have not been read. */
  unread?: number
  pinned?: boolean
  mute?: boolean
  /** The pet that speaks, or 0 for the user. */
  said: [speaker: number, content: string][]
}

const PICTURE = '/static/sample/'

const TALKS: Talk[] = [
  {
    pets: [NIANGAO],
    ago: 4 * MINUTE,
    unread: 2,
    pinned: true,
    said: [
      [0, '晚安年糕'],
      [NIANGAO, '晚安。床的中间是我的，你看着办。'],
      [0, `${PICTURE}moment/dinner.jpg`],
      [NIANGAO, '我在监督它上班。'],
      [0, '早饭不是刚吃过吗？'],
      [NIANGAO, '那是上一顿。'],
      [NIANGAO, '这一顿还没开始呢，我已经在碗边坐好，尾巴也摆整齐了，就差你了。'],
    ],
  },
  {
    pets: [KELE],
    ago: 32 * MINUTE,
    unread: 3,
    said: [
      [0, '可乐，在爸妈家乖不乖'],
      [KELE, '乖！我把拖鞋都排好了！排在我的窝里！'],
      [KELE, '爸爸说周末有人来！'],
      [KELE, '你周末来爸妈家吗？我把球放门口了，你一进门就能看见！'],
    ],
  },
  {
    pets: [NIANGAO, KELE, MOCHA, PAOPAO],
    ago: 47 * MINUTE,
    unread: 1,
    mute: true,
    said: [
      [0, '大家今天怎么样'],
      [KELE, '很好！超级好！特别好！'],
      [NIANGAO, '可乐说得太多了，重点是开饭。'],
      [MOCHA, '天还亮着呢，你们小声一点。'],
    ],
  },
  {
    pets: [PAOPAO],
    ago: 2 * HOUR,
    said: [
      [0, '泡泡，今天怎么样'],
      [PAOPAO, '今天的鱼食晚了四分钟，全缸都知道了。'],
    ],
  },
  { pets: [MOCHA], ago: 9 * HOUR, said: [[MOCHA, '我醒了。你怎么睡了？']] },
  {
    pets: [BLUE],
    ago: 30 * HOUR,
    said: [
      [0, '小蓝在想什么'],
      [BLUE, '刚才想跟你说什么来着……水很舒服。'],
    ],
  },
  {
    pets: [FACAI],
    ago: 3 * DAY,
    said: [
      [0, '这周还要浇水吗'],
      [FACAI, '不用，土里还是湿的。新叶子你看到了吗？帮我擦擦就好。'],
    ],
  },
  {
    pets: [FACAI, SUNFLOWER],
    ago: 4 * DAY,
    said: [
      [0, '这几天都是阴天'],
      [SUNFLOWER, '我朝着灯转了一天，它没有理我。'],
      [FACAI, '不急，太阳明天还来。'],
    ],
  },
  { pets: [SUNFLOWER], ago: 8 * DAY, said: [[0, `${PICTURE}photo/balcony-in-bloom.jpg`]] },
]

const idOf = (place: number) => place + 1
const messageId = (talk: number, place: number) => idOf(talk) * 100 + place

export const sampleConversations = (): Conversation[] =>
  TALKS.map(({ pets, ago, unread = 0, pinned = false, mute = false, said }, talk) => ({
    id: idOf(talk),
    owner: XIAOLIN,
    petIds: pets,
    isGroup: pets.length > 1,
    pinned,
    mute,
    readUpTo: messageId(talk, said.length - 1 - unread),
    createTime: Date.now() - ago - 30 * DAY,
  }))

export const sampleMessages = (): Message[] =>
  TALKS.flatMap(({ ago, said }, talk) =>
    said.map(([speaker, content], place): Message => ({
      id: messageId(talk, place),
      conversationId: idOf(talk),
      owner: XIAOLIN,
      content,
      messageType: content.startsWith(PICTURE) ? 'IMAGE' : 'TEXT',
      senderType: speaker ? 'PET' : 'USER',
      senderId: speaker || XIAOLIN,
      ...(speaker && { senderName: NAMES[speaker] }),
      sendTime: Date.now() - ago - (said.length - 1 - place) * 2 * MINUTE,
    })),
  )
