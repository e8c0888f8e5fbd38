import type { ReviewRecord } from '../../app/data/shop/review'
import { PRODUCT_COMMENT } from '../../app/services/endpoints/shop'
import { type RouteModule, ok, publicRoute, paginate } from '../core/routes'
import { defineTable, type Store } from '../core/store'
import { type ProductCategory, OFFERS } from './catalogue'

interface Review extends ReviewRecord {
  spuId: number
}

const HOUR = 3_600_000

const BUYERS: [name: string, portrait: string][] = [
  ['养鱼的阿沁', 'woman-curly-hair'],
  ['老周的水草缸', 'man'],
  ['青石小院', 'gardener'],
  ['豆包家的铲屎官', 'girl'],
  ['南窗下', 'woman'],
  ['三只猫和我', 'woman-red-hair'],
  ['', ''],
  ['大鹏展翅', 'man-beard'],
  ['外婆的阳台', 'old-woman'],
  ['糯米不黏人', 'boy'],
  ['老船长', 'old-man'],
]

/** Stars and texts of reviews that fit all products of a category. */
const COMMON_REVIEWS: Record<ProductCategory, [stars: number, text: string][]> = {
  aquarium: [
    [5, '换水那天直接用上了，第二天鱼都出来游，没有趴缸的。'],
    [5, '第二次买了，这次多囤了一份。'],
    [4, '东西没问题，说明书上的字再大一点就好了。'],
    [5, '六十的缸用着刚好。'],
    [5, '包得很严实，一点没漏。'],
    [4, '效果要等一周，别着急。'],
    [5, '店家说的用量是对的，别多放。'],
  ],
  food: [
    [5, '开袋就闻到香味，碗底舔得干干净净。'],
    [5, '换了十天，便便成形了，毛也顺。'],
    [5, '保质期很新鲜，还有一年多。'],
    [4, '我家那位挑食，前两天只闻不吃，第三天才开动。'],
    [5, '颗粒大小刚好，老人家牙口也行。'],
    [5, '一买就是三年，没换过。'],
    [3, '味道有点重，要放在阳台上喂。'],
    [5, '体重稳住了，医生也说可以继续吃。'],
  ],
  smart: [
    [5, '连上网只花了两分钟，爸妈也会用。'],
    [5, '出差一周全靠它，手机上看得清清楚楚。'],
    [4, '晚上指示灯有点亮，贴了块胶布。'],
    [5, '比想象中安静，放在卧室也行。'],
    [5, '断过一次网，回来后自己连上了。'],
    [5, '用了半年，没出过毛病。'],
    [4, '线再长二十厘米就完美了。'],
  ],
  toy: [
    [5, '到家五分钟就抢走了，现在睡觉都抱着。'],
    [4, '玩得太疯，一个月换一个。'],
    [5, '缝得很牢，拆家选手没拆动。'],
    [5, '大小合适，不会吞下去。'],
    [5, '终于不咬拖鞋了。'],
    [3, '我家的只喜欢装它的纸箱。'],
  ],
  plant: [
    [5, '到的时候土还是湿的，一片叶子都没掉。'],
    [5, '放在书桌上，每天看两眼心情都好。'],
    [4, '比图片小一点，不过长得很快。'],
    [5, '三周了，又冒了两个新芽。'],
    [5, '懒人也能养活，真的。'],
    [4, '路上压断了一根枝，客服补了一盆。'],
  ],
  care: [
    [5, '用完毛蓬蓬的，闻着也舒服。'],
    [5, '比宠物店划算多了。'],
    [4, '颜色和图片差一点点，不影响。'],
    [5, '猫居然不跑了。'],
    [5, '做工扎实，洗了好几次没变形。'],
    [5, '朋友来家里看到也下单了。'],
  ],
}

/** Reviews that were written for one product, latest first. Their authors are the first names in `BUYERS`. */
const PRODUCT_REVIEWS: Record<
  number,
  { stars: number; text: string; sku: number; pictures?: string[]; isAnonymous?: boolean }[]
> = {
  517: [
    {
      stars: 5,
      text: '孔雀鱼抢着吃，颗粒沉得慢，底下的小鼠鱼也能分到。喂了两周，尾巴颜色明显亮了。',
      sku: 0,
      pictures: ['fish-food-tank', 'fish-food-grains'],
    },
    { stars: 4, text: '水一直很清，就是送来那天盒角压了一下。', sku: 0 },
    { stars: 5, text: '我家小型慈鲷和灯鱼混养，大家都吃得到，按三分钟的量喂正好。', sku: 1 },
    { stars: 5, text: '盖子密封很好，放了一个月还是干的。', sku: 1, isAnonymous: true },
  ],
}
/** Returns how many reviews a product has. The fish food has many. */
const getReviewCount = (id: number) => (id === 517 ? 37 : 3 + ((id * 7) % 9))

/** Reviews of all products, latest first. Users can't write reviews yet, so nothing is saved. */
const REVIEWS = defineTable<Review>(
  'product-reviews',
  () =>
    OFFERS.flatMap(({ id: spuId, kind, choices = {} }) =>
      Array.from({ length: getReviewCount(spuId) }, (_, index) => {
        const ownReview = PRODUCT_REVIEWS[spuId]?.[index]
        const buyer = BUYERS[ownReview ? index : (spuId + index * 4) % BUYERS.length]!
        const commonReview = COMMON_REVIEWS[kind][(spuId + index) % COMMON_REVIEWS[kind].length]!
        return {
          id: spuId * 100 + index,
          spuId,
          anonymous: ownReview?.isAnonymous ?? index % 5 === 3,
          userNickname: buyer[0],
          userAvatar: buyer[1] && `/static/sample/person/${buyer[1]}.png`,
          scores: ownReview?.stars ?? commonReview[0],
          content: ownReview?.text ?? commonReview[1],
          picUrls: JSON.stringify((ownReview?.pictures ?? []).map((name) => `/static/sample/product/${name}.jpg`)),
          createTime: Date.now() - (index * 97 + (spuId % 40)) * HOUR,
          skuProperties: Object.entries(choices).map(([propertyName, values], propertyIndex) => {
            const value = (propertyIndex ? 0 : (ownReview?.sku ?? index)) % values.length
            const propertyId = spuId * 10 + 1 + propertyIndex
            return { propertyId, propertyName, valueId: propertyId * 10 + 1 + value, valueName: values[value]! }
          }),
        }
      }),
    ),
  { saved: false },
)

/** Returns the average number of stars of a product, with one decimal place. */
export function getAverageRating(store: Store, spuId: number) {
  const productReviews = store.open(REVIEWS).where('spuId', spuId)
  return Math.round((productReviews.reduce((sum, { scores = 0 }) => sum + scores, 0) / productReviews.length) * 10) / 10
}

export const reviews: RouteModule = ({ api, store }) => {
  const table = store.open(REVIEWS)
  api.get(PRODUCT_COMMENT.PAGE, publicRoute, ({ input }) =>
    ok(paginate(table.where('spuId', input.text('spuId')), input)),
  )
}
