import { useRecord } from '../../../composables/useRecord'
import { COUPON_STATUS, PROMOTION_SCOPE, PROMOTION_LIMIT } from '../../../data/general/codes'
import { formatWholeYuan } from '../../../data/general/money'
import { parseTime } from '../../../data/general/time-labels'
import {
  getCoupon,
  listCoupons,
  listCouponTemplates,
  claimCoupon,
  transformCoupon,
  type CouponRecord,
  type CouponView,
} from '../../../data/shop/coupon'
import {
  getRewardActivity,
  listRewardActivities,
  type RewardActivity,
  type RewardRule,
} from '../../../data/shop/reward'
import { sendOrShowError } from '../../../composables/send-or-show-error'
import { hasSucceeded, type ApiResponse, type PageResult } from '../../../services/reply'
import { isLoggedIn } from '../../../services/session'
import { showToast } from '../../../shell/overlays'
import type { Buying } from '../useBuying'

const nothing = () => null

function rowsOf<Row>(reply: ApiResponse<PageResult<Row> | Row[]> | null): Row[] {
  const data = hasSucceeded(reply) ? reply.data : null
  return (Array.isArray(data) ? data : data?.list) ?? []
}

// ---- Coupons -----------------------------------------------------------------------------------------------------

export interface Offer {
  id: number
  templateId?: number
  coupon: CouponView
  received: boolean
}

/** Where the backend lists no templates, coupons with these numbers are worth a question. */
const NUMBERS = [1, 2, 3, 4, 5]

const offerOf = (record: CouponRecord, templateId: number | undefined): Offer => ({
  id: record.id,
  templateId,
  coupon: transformCoupon(record),
  received: record.status === COUPON_STATUS.USED,
})

const isOver = ({ coupon }: Offer) => Number(parseTime(coupon.rawData.validEndTime) ?? Infinity) < Date.now()

async function findCoupons(): Promise<Offer[]> {
  let trouble: unknown
  const reply = await listCouponTemplates({ pageNo: 1, pageSize: 10 }).catch((failure) => void (trouble = failure))
  const templates = rowsOf(reply ?? null)
  if (templates.length) return templates.map((record) => offerOf(record, record.id))
  const found: Offer[] = []
  for (const id of NUMBERS) {
    const reply = await getCoupon(id).catch(nothing)
    if (hasSucceeded(reply) && reply.data) found.push(offerOf(reply.data, reply.data.templateId))
  }
  if (trouble && !found.length) throw trouble
  return found
}

/** Marks what the user holds already. Where no coupon tells its template, the name has to do. */
async function checkCouponsReceived(offers: Offer[]): Promise<Offer[]> {
  const held = isLoggedIn() ? rowsOf(await listCoupons({ pageNo: 1, pageSize: 100 }).catch(nothing)) : []
  const templates = held.flatMap(({ templateId }) => templateId ?? [])
  const isHeld = ({ templateId, coupon }: Offer) =>
    templates.length ? templates.includes(templateId!) : held.some(({ name }) => name === coupon.name)
  return offers.map((offer) => ({ ...offer, received: offer.received || isHeld(offer) }))
}

// ---- Promotions --------------------------------------------------------------------------------------------------

/** Asked for when no listed activity covers the product. */
const FOR_ALL_OTHERS = 4

interface Promotion {
  /** "满99元" */
  tag: string
  /** "减10元 + 送50积分" */
  description: string
}

function benefitsOf({ discountPrice = 0, freeDelivery, point = 0, giveCouponTemplateCounts }: RewardRule): string[] {
  const coupons = Object.values(giveCouponTemplateCounts ?? {}).reduce((sum, count) => sum + count, 0)
  return [
    discountPrice > 0 ? `减${formatWholeYuan(discountPrice)}元` : '',
    freeDelivery ? '免配送' : '',
    point > 0 ? `送${point}积分` : '',
    coupons > 0 ? `送${coupons}张券` : '',
  ].filter(Boolean)
}

export function formatRewardActivity({ conditionType, rules }: RewardActivity): Promotion[] {
  if (!Array.isArray(rules)) return []
  return rules.flatMap((rule) => {
    const { limit = 0 } = rule
    const tag = conditionType === PROMOTION_LIMIT.PIECES ? `满${limit}件` : `满${formatWholeYuan(limit)}元`
    const benefits = benefitsOf(rule)
    return benefits.length ? { tag, description: benefits.join(' + ') } : []
  })
}

export const covers = ({ productScope, productScopeValues }: RewardActivity, productId: number): boolean =>
  productScope === PROMOTION_SCOPE.EVERYTHING ||
  (productScope === PROMOTION_SCOPE.LISTED && !!productScopeValues?.includes(productId))

async function findPromotions(productId: number): Promise<Promotion[]> {
  const activities = rowsOf(await listRewardActivities({ pageNo: 1, pageSize: 100 }).catch(nothing))
  const promotions = activities.filter((activity) => covers(activity, productId)).flatMap(formatRewardActivity)
  if (promotions.length) return promotions
  const reply = await getRewardActivity(FOR_ALL_OTHERS).catch(nothing)
  return hasSucceeded(reply) && reply.data ? formatRewardActivity(reply.data) : []
}

/** What can be had besides the product's own price. */
export function useOffers(productId: string, { run }: Buying) {
  async function findOffers() {
    const [coupons, promotions] = await Promise.all([findCoupons(), findPromotions(parseInt(productId, 10))])
    return { coupons: await checkCouponsReceived(coupons.filter((coupon) => !isOver(coupon))), promotions }
  }
  const offers = useRecord(async () => ({ code: 0, data: await findOffers() }))

  const receiveCoupon = ({ id, templateId, received }: Offer) =>
    run(`coupon ${id}`, async () => {
      if (received) return showToast({ title: '已经领取过了' })
      const call = () => claimCoupon(templateId ?? id)
      if (!(await sendOrShowError(call, { loading: '领取中...', failed: '领取失败，请稍后重试' }))) return
      offers.change(({ coupons }) => ({
        coupons: coupons.map((one) => (one.id === id ? { ...one, received: true } : one)),
      }))
      showToast({ title: '领取成功', icon: 'success' })
    })
  return { offers, receiveCoupon }
}
export type Offers = ReturnType<typeof useOffers>
