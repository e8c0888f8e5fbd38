import type { CategoryNode, TopicRecord } from '../../app/data/community/topic'
import { POST_TYPE } from '../../app/data/general/codes'
import { COMMUNITY } from '../../app/services/endpoints/community'
import { type RouteModule, ok, publicRoute } from '../core/routes'
import { cachePerRecord } from '../core/cache-per-record'
import type { Id } from '../core/store'
import { type Post, createWritingAccess } from './writings'

type CategoryNames = Record<string, Record<string, string[]>>

const IDEA_CATEGORIES: CategoryNames = {
  宠物: {
    猫咪: ['日常', '健康', '训练'],
    狗狗: ['日常', '健康', '出门'],
    小宠: ['仓鼠', '兔子', '鸟类'],
  },
  水族: { 观赏鱼: ['热带鱼', '金鱼锦鲤'], 造景: ['水草缸', '开缸日记'] },
  爬宠: { 守宫: ['豹纹守宫', '睫角守宫'], 龟: ['陆龟', '水龟'] },
  植物: { 多肉: ['度夏', '换盆'], 绿植: ['阳台', '室内'] },
}
const ARTICLE_CATEGORIES: CategoryNames = {
  养护指南: {
    宠物: ['喂养', '疾病预防', '行为训练'],
    水族: ['水质', '设备', '繁殖'],
    植物: ['浇水', '光照', '病虫害'],
  },
  经验分享: { 新手入门: ['准备清单', '避坑'], 进阶: ['造景', '繁育'] },
  用品测评: { 智能设备: ['喂食器', '灯具', '过滤'], 食品: ['主粮', '零食'] },
}

/** Creates the nodes of a category tree. The id of a node begins with the id of its parent: 1, 101, 10101. */
const createCategoryTree = (type: number, firstId: number, categoryNames: CategoryNames): CategoryNode[] =>
  Object.entries(categoryNames).map(([name, children], i) => {
    const id = firstId + i
    return {
      id,
      name,
      type,
      children: Object.entries(children).map(([child, leaves], j) => {
        const childId = id * 100 + j + 1
        const createLeafNode = (leafName: string, index: number) => ({
          id: childId * 100 + index + 1,
          name: leafName,
          type,
          children: [],
        })
        return { id: childId, name: child, type, children: leaves.map(createLeafNode) }
      }),
    }
  })

const CATEGORY_TREE = [
  ...createCategoryTree(POST_TYPE.IDEA, 1, IDEA_CATEGORIES),
  ...createCategoryTree(POST_TYPE.ARTICLE, 5, ARTICLE_CATEGORIES),
]

const flattenTree = (node: CategoryNode): CategoryNode[] => [node, ...(node.children ?? []).flatMap(flattenTree)]
const CATEGORIES = new Map(CATEGORY_TREE.flatMap(flattenTree).map((node) => [String(node.id), node]))
export const findPostCategory = (id: Id) => CATEGORIES.get(String(id))

/** Popular topics, with the number of posts that they have in addition to those in this backend. */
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

const findTopicTitles = cachePerRecord(({ content }: Post) =>
  TOPICS.map(([title]) => title).filter((title) => content.includes(`#${title}`)),
)

/** Routes for the categories and topics of posts. */
export const topics: RouteModule = ({ api, store }) => {
  const { posts } = createWritingAccess(store)

  api.get(COMMUNITY.CATEGORY_TREE, publicRoute, ({ input }) =>
    ok(CATEGORY_TREE.filter(({ type }) => input.matchesFilter('type', type))),
  )

  api.get(COMMUNITY.DISCUSS_RECOMMENDED, publicRoute, ({ input }) => {
    const allPosts = posts.getAllRecords()
    const list = TOPICS.map(([title, initialCount], index): TopicRecord => {
      const partakeCount = initialCount + allPosts.filter((post) => findTopicTitles(post).includes(title)).length
      return { id: index + 1, title, partakeCount }
    })
    return ok(list.slice(0, input.number('limit') ?? 20))
  })
}
