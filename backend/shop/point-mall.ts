import { EXCHANGE_STATUS } from '../../app/data/general/codes'
import type { PointActivityRecord } from '../../app/data/users/points'
import { POINT_ACTIVITY } from '../../app/services/endpoints/shop'
import { type RouteModule, ok, paginate, refuse, GONE } from '../core/routes'
import { GOODS } from './goods'
import { defineTable } from '../core/store'

const { COMING, RUNNING, OVER } = EXCHANGE_STATUS

interface PointActivity {
  id: number
  spuId: number
  point: number
  /** Price in fen that must be paid in addition to the points. */
  price: number
  stock: number
  totalStock: number
  status: number
  remark: string
}

/** The app recommends the activities 1024 to 1027. */
const SAMPLE_ACTIVITIES: [
  id: number,
  spuId: number,
  point: number,
  yuan: number,
  stock: number,
  status: number,
  remark: string,
][] = [
  [1024, 503, 200, 0, 86, RUNNING, '每人限兑两个，颜色随机'],
  [1025, 502, 300, 0, 42, RUNNING, '保质期不少于十个月'],
  [1026, 508, 150, 0, 120, RUNNING, '含陶盆，高约 12 厘米'],
  [1027, 504, 350, 9.9, 35, RUNNING, '含运费，三天内发出'],
  [1028, 507, 400, 0, 3, RUNNING, '含陶盆，运输途中掉叶包换'],
  [1029, 506, 480, 0, 0, RUNNING, '热门好物，下月补货'],
  [1030, 505, 600, 0, 58, RUNNING, ''],
  [1031, 501, 900, 0, 64, RUNNING, '口味随机，不含鸡肉过敏原'],
  [1032, 515, 1280, 0, 12, RUNNING, '附赠两片滤芯'],
  [1033, 510, 1500, 29, 20, RUNNING, ''],
  [1034, 512, 1800, 49, 15, COMING, '下周一上午十点开始'],
  [1035, 511, 2600, 99, 0, OVER, '本期活动已经结束'],
]

const POINT_ACTIVITIES = defineTable<PointActivity>('point-activities', () =>
  SAMPLE_ACTIVITIES.map(([id, spuId, point, yuan, stock, status, remark]) => ({
    id,
    spuId,
    point,
    price: Math.round(yuan * 100),
    stock,
    totalStock: 150,
    status,
    remark,
  })),
)

/** Routes for products that users can buy with points. */
export const pointMall: RouteModule = ({ api, store }) => {
  const table = store.open(POINT_ACTIVITIES)
  const productTable = store.open(GOODS)

  function toActivityRecord({ remark: _, ...activity }: PointActivity): PointActivityRecord {
    const { name, picUrl, price } = productTable.get(activity.spuId)!
    return { ...activity, spuName: name, picUrl, marketPrice: price }
  }

  api.get(POINT_ACTIVITY.PAGE, ({ input }) => {
    const { list, total } = paginate(table.getAllRecords(), input)
    return ok({ list: list.map(toActivityRecord), total })
  })

  api.get(POINT_ACTIVITY.GET_DETAIL, ({ input }) => {
    const activity = table.get(input.text('id')) ?? refuse(GONE, '兑换活动不存在')
    const { spuId, remark } = activity
    const products = activity.price ? [{ spuId, skuId: spuId * 10 + 1, discountType: 3, discountPrice: 1000 }] : []
    return ok({ ...toActivityRecord(activity), remark, picUrls: productTable.get(spuId)!.sliderPicUrls, products })
  })

  /** The ids may be one text with commas or a list. */
  api.get(POINT_ACTIVITY.LIST_BY_IDS, ({ input }) => {
    const ids = input.textList('ids').join().split(',')
    return ok(table.filter(({ id }) => ids.includes(String(id))).map(toActivityRecord))
  })
}
