import type { CategoryNode, TopicRecord } from '../../app/data/community/topic'
import { POST_TYPE } from '../../app/data/general/codes'
import { COMMUNITY } from '../../app/services/endpoints/community'
import { type Area, ok, open } from '../core/area'
import { perRecord } from '../core/per-record'
import type { Id } from '../core/store'
import { type Post, writingsOf } from './writings'

type Branches = Record<string, Record<string, string[]>>

const FOR_IDEAS: Branches = {
  宠物: {
    猫咪: ['日常', '健康', '训练'],
    狗狗: ['日常', '健康', '出门'],
    小宠: ['仓鼠', '兔子', '鸟类'],
  },
  水族: { 观赏鱼: ['热带鱼', '金鱼锦鲤'], 造景: ['水草缸', '开缸日记'] },
  爬宠: { 守宫: ['豹纹守宫', '睫角守宫'], 龟: ['陆龟', '水龟'] },
  植物: { 多肉: ['度夏', '换盆'], 绿植: ['阳台', '室内'] },
}
const FOR_ARTICLES: Branches = {
  养护指南: {
    宠物: ['喂养', '疾病预防', '行为训练'],
    水族: ['水质', '设备', '繁殖'],
    植物: ['浇水', '光照', '病虫害'],
  },
  经验分享: { 新手入门: ['准备清单', '避坑'], 进阶: ['造景', '繁育'] },
  用品测评: { 智能设备: ['喂食器', '灯具', '过滤'], 食品: ['主粮', '零食'] },
}

/** Ids say where a node stands: 1, 101, 10101 for ideas, from 5 on for articles. */
const treeOf = (type: number, first: number, branches: Branches): CategoryNode[] =>
  Object.entries(branches).map(([name, children], i) => {
    const id = first + i
    return {
      id,
      name,
      type,
      children: Object.entries(children).map(([child, leaves], j) => {
        const childId = id * 100 + j + 1
        const leafOf = (leaf: string, k: number) => ({ id: childId * 100 + k + 1, name: leaf, type, children: [] })
        return { id: childId, name: child, type, children: leaves.map(leafOf) }
      }),
    }
  })

const TREE = [...treeOf(POST_TYPE.IDEA, 1, FOR_IDEAS), ...treeOf(POST_TYPE.ARTICLE, 5, FOR_ARTICLES)]

const withDescendants = (node: CategoryNode): CategoryNode[] => [
  node,
  ...(node.children ?? []).flatMap(withDescendants),
]
const CATEGORIES = new Map(TREE.flatMap(withDescendants).map((node) => [String(node.id), node]))
export const findCategory = (id: Id) => CATEGORIES.get(String(id))

/** What many talk about, and how many did before this backend counted. */
const TOPICS: [title: string, before: number][] = [
  ['猫咪日常', 2841],
  ['开缸日记', 1932],
  ['冬季养护', 1204],
  ['新手养鱼', 987],
  ['水草缸', 873],
  ['领养代替购买', 654],
  ['阳台花园', 612],
  ['狗狗出门', 540],
  ['多肉度夏', 488],
  ['爬宠饲养', 301],
  ['仓鼠的一天', 233],
  ['今天也没吐', 96],
]

const topicsIn = perRecord(({ content }: Post) =>
  TOPICS.map(([title]) => title).filter((title) => content.includes(`#${title}`)),
)

/** Under which heads people write. */
export const topics: Area = ({ api, store }) => {
  const { posts } = writingsOf(store)

  api.get(COMMUNITY.CATEGORY_TREE, open, ({ input }) => ok(TREE.filter(({ type }) => input.takes('type', type))))

  api.get(COMMUNITY.DISCUSS_RECOMMENDED, open, ({ input }) => {
    const written = posts.all()
    const list = TOPICS.map(([title, before], index): TopicRecord => {
      const partakeCount = before + written.filter((post) => topicsIn(post).includes(title)).length
      return { id: index + 1, title, partakeCount }
    })
    return ok(list.slice(0, input.number('limit') ?? 20))
  })
}
