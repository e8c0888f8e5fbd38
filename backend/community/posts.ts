import type { PostRecord } from '../../app/data/community/post'
import { COMMUNITY } from '../../app/services/endpoints/community'
import { ACCOUNTS, COLLECTOR, FRIEND, XIAOLIN } from '../users/accounts'
import { type Area, NOT_POSSIBLE, ok, refuse } from '../core/area'
import { defineTable } from '../core/store'

const HOUR = 3_600_000

interface Post {
  id: number
  creator: number
  title: string
  content: string
  /** Paths of pictures. */
  pictures: string[]
  likeCount: number
  createTime: number
  /** Users who want to find it again, the latest last. */
  collectedBy: number[]
}

const photo = (name: string) => `/static/sample/photo/${name}.jpg`

const WRITTEN: [creator: number, title: string, pictures: string[], likes: number, content: string][] = [
  [
    COLLECTOR,
    '开缸第三十天，水终于清了',
    ['fish-in-the-morning', 'fish-and-shrimp'],
    268,
    '前两周一直发白，忍住没有换水。今天早上打开灯，一眼看到底。',
  ],
  [FRIEND, '花卷今天学会了跑轮', ['hamster-at-home'], 97, '从晚上九点跑到凌晨三点，我也跟着没睡。'],
  [
    COLLECTOR,
    '南方梅雨季，多肉怎么熬过去',
    [],
    431,
    '断水、通风、别心疼。叶子皱一点没关系，烂根才是真的没救。把花盆垫高两厘米，让盆底也能透气。',
  ],
  [FRIEND, '第一次带它去公园', ['dog-in-the-park'], 156, '见到每一只狗都想打招呼，回家路上睡着了。'],
  [COLLECTOR, '阳台开满花的那个早晨', ['balcony-in-bloom'], 512, '去年冬天埋下去的，差点忘了。'],
  [COLLECTOR, '陆龟晒背的正确姿势', ['turtle-on-the-stone'], 88, '灯离背甲三十厘米，石头要能爬上去，也要能下得来。'],
  [FRIEND, '猫咪不爱喝水，试试这五个办法', [], 1204, '多放几个碗、离饭盆远一点、换成流动的水……最后一个最管用。'],
  [COLLECTOR, '它在树枝上趴了一整天', ['lizard-basking'], 73, '我以为它是假的，直到喂食时间。'],
  [FRIEND, '兔子的胡萝卜其实不能多吃', ['rabbit-in-the-garden'], 340, '糖分太高。主食是草，草，还是草。'],
  [COLLECTOR, '会说早安的鹦鹉', ['parrot-on-the-perch'], 645, '教了三个月没开口，结果跟闹钟学会了。'],
  [FRIEND, '两只狗第一次见面', ['dogs-meeting'], 129, '先闻，再绕圈，然后就再也分不开了。'],
  [COLLECTOR, '爬架最高处永远是它的', ['cat-on-the-tower'], 221, '买了三个窝，一个没睡。'],
]

/** What users write for each other. */
export const POSTS = defineTable<Post>('posts', () =>
  WRITTEN.map(([creator, title, pictures, likeCount, content], index) => ({
    id: 1 + index,
    creator,
    title,
    content,
    pictures: pictures.map(photo),
    likeCount,
    createTime: Date.now() - (WRITTEN.length - index) * 31 * HOUR,
    collectedBy: [XIAOLIN],
  })),
)

/** The posts of the community. */
export const posts: Area = ({ api, store }) => {
  const all = store.open(POSTS)
  const accounts = store.open(ACCOUNTS)

  function recordOf({ pictures, creator, collectedBy: _, ...post }: Post): PostRecord {
    const writer = accounts.get(creator)
    return {
      ...post,
      media: pictures.length ? JSON.stringify(pictures.map((url) => ({ type: 'image', url }))) : '',
      creatorUser: { username: writer?.nickname, headerUrl: writer?.avatar },
    }
  }

  api.get(COMMUNITY.USER_FAVOURITE_DETAILS, ({ user, input }) => {
    const mine = all.filter(({ collectedBy }) => collectedBy.includes(user.id)).reverse()
    const offset = input.number('offset') ?? 0
    return ok(mine.slice(offset, offset + (input.number('limit') ?? 10)).map(recordOf))
  })

  api.post(COMMUNITY.POST_COLLECT, ({ user, input }) => {
    const { id, collectedBy } = all.get(input.text('postId')) ?? refuse(NOT_POSSIBLE, '帖子已删除')
    const others = collectedBy.filter((one) => one !== user.id)
    all.update(id, { collectedBy: input.all.collected ? [...others, user.id] : others })
    return ok(true)
  })
}
