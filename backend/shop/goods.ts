import type { FavoriteProduct, SpuRecord } from '../../app/data/shop/product'
import { FAVORITE, PRODUCT_SPU } from '../../app/services/endpoints/shop'
import { COLLECTOR, XIAOLIN } from '../users/accounts'
import { type Area, NOT_POSSIBLE, ok, open, pageOf, refuse } from '../core/area'
import { defineTable } from '../core/store'

/** Name, file of the picture, price and former price in yuan, units sold, one line that speaks for it. */
const OFFERS: [name: string, picture: string, price: number, before: number, sold: number, line: string][] = [
  ['鲜肉主食罐 85g×12', 'cat-food', 89, 109, 3260, '七成鲜肉，打开就能吃'],
  ['冻干零食罐', 'dog-treats', 45.9, 59, 1874, '训练时的小奖励'],
  ['逗猫毛线球', 'yarn-ball', 19.9, 29, 942, '羊毛手缠，不掉色'],
  ['陶瓷防打翻食碗', 'bowl', 39, 49, 1120, '碗口外翻，吃得干净'],
  ['温和洗护香波', 'shampoo', 58, 78, 655, '不刺激眼睛，三分钟冲净'],
  ['陪睡小熊', 'plush-toy', 49, 69, 488, '可以整只机洗'],
  ['桌面绿植盆栽', 'potted-plant', 35, 45, 2051, '每周浇一次水就好'],
  ['带刺小可爱', 'cactus', 12.9, 18, 3980, '半个月不管也没关系'],
  ['造景珊瑚摆件', 'coral', 66, 88, 317, '树脂材质，不影响水质'],
  ['宠物外出背包', 'travel-bag', 168, 219, 729, '透气三面窗，承重八公斤'],
  ['智能喂食器', 'feeder', 299, 399, 1503, '出差三天也能准点开饭'],
  ['水草补光灯', 'light', 199, 259, 866, '日出日落，按时亮起'],
  ['静音过滤器', 'filter', 129, 169, 1290, '夜里听不见它在工作'],
  ['自动猫砂盆', 'litter-box', 899, 1299, 431, '回家不用再铲砂'],
  ['循环饮水机', 'fountain', 139, 179, 2216, '流动的水，它更爱喝'],
  ['生态智能鱼缸', 'smart-tank', 1299, 1599, 208, '温度水位，手机上都看得到'],
]

const picture = (name: string) => `/static/sample/product/${name}.jpg`

/** What the shop sells. */
export const GOODS = defineTable<SpuRecord>('goods', () =>
  OFFERS.map(([name, file, price, before, salesCount, introduction], index) => ({
    id: 501 + index,
    name,
    introduction,
    price: Math.round(price * 100),
    marketPrice: before * 100,
    picUrl: picture(file),
    sliderPicUrls: [picture(file), ...(SCENES[file] ?? []).map((scene) => `/static/sample/${scene}.jpg`)],
    stock: 40 + ((index * 53) % 200),
    salesCount,
  })),
)

/** Things in use, where there is a picture of it. */
const SCENES: Record<string, string[]> = {
  'yarn-ball': ['photo/cat-playing'],
  'smart-tank': ['photo/fish-in-the-morning', 'photo/fish-and-shrimp'],
  light: ['photo/fish-and-shrimp'],
  'potted-plant': ['photo/balcony-in-bloom'],
}

interface Mark {
  id: number
  userId: number
  spuId: number
}

/** Which products users want to find again, oldest first. */
const MARKS = defineTable<Mark>('favorite-products', () => {
  const of = (userId: number, spuIds: number[]) => spuIds.map((spuId) => ({ userId, spuId }))
  const everything = OFFERS.map((_, index) => 501 + index)
  return [...of(XIAOLIN, [503, 512, 507, 515, 511]), ...of(COLLECTOR, everything)].map((mark, index) => ({
    ...mark,
    id: index + 1,
  }))
})

/** The products of the shop and who likes them. */
export const goods: Area = ({ api, store }) => {
  const all = store.open(GOODS)
  const marks = store.open(MARKS)

  api.get(PRODUCT_SPU.GET_DETAIL, open, ({ input }) =>
    ok(all.get(input.text('id')) ?? refuse(NOT_POSSIBLE, '商品已下架')),
  )

  api.get(FAVORITE.PAGE, ({ user, input }) => {
    const { list, total } = pageOf(marks.where('userId', user.id).reverse(), input)
    const recordOf = ({ id, spuId }: Mark): FavoriteProduct => {
      const { name, price, picUrl, salesCount } = all.get(spuId)!
      return { id, spuId, spuName: name, price, picUrl, salesCount }
    }
    return ok({ list: list.map(recordOf), total })
  })

  api.delete(FAVORITE.DELETE, ({ user, input }) => {
    for (const { id, spuId } of marks.where('userId', user.id))
      if (String(spuId) === input.text('spuId')) marks.remove(id)
    return ok(true)
  })
}
