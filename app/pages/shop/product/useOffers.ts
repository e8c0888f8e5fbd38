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
  getRewardPromotion,
  listRewardPromotions,
  type RewardActivity,
  type RewardRule,
} from '../../../data/shop/reward'
import { sendOrShowError } from '../../../composables/send-or-show-error'
import { hasSucceeded, type ApiResponse, type PageResult } from '../../../services/reply'
import { isLoggedIn } from '../../../services/session'
import { showToast } from '../../../shell/overlays'
import type { Buying } from '../useBuying'

const returnNull = () => null

/**
 * Returns the rows of a reply, which contains either a list or one page of a list. Returns an empty list if the request
 * has failed.
 */
function getReplyRows<Row>(reply: ApiResponse<PageResult<Row> | Row[]> | null): Row[] {
  const data = hasSucceeded(reply) ? reply.data : null
  return (Array.isArray(data) ? data : data?.list) ?? []
}

// ---- Coupons -----------------------------------------------------------------------------------------------------

/** A coupon that the user can claim on the product page. */
export interface Offer {
  id: number
  templateId?: number
  coupon: CouponView
  /** Whether the user already has the coupon. */
  received: boolean
}

/** Ids of the coupons that are requested one by one if the backend returns no coupon templates. */
const SINGLE_COUPON_IDS = [1, 2, 3, 4, 5]

const toOffer = (record: CouponRecord, templateId: number | undefined): Offer => ({
  id: record.id,
  templateId,
  coupon: transformCoupon(record),
  received: record.status === COUPON_STATUS.USED,
})

const hasExpired = ({ coupon }: Offer) => Number(parseTime(coupon.rawData.validEndTime) ?? Infinity) < Date.now()

async function loadCoupons(): Promise<Offer[]> {
  let templateError: unknown
  const reply = await listCouponTemplates({ pageNo: 1, pageSize: 10 }).catch((error) => void (templateError = error))
  const templates = getReplyRows(reply ?? null)
  if (templates.length) return templates.map((record) => toOffer(record, record.id))
  const found: Offer[] = []
  for (const id of SINGLE_COUPON_IDS) {
    const reply = await getCoupon(id).catch(returnNull)
    if (hasSucceeded(reply) && reply.data) found.push(toOffer(reply.data, reply.data.templateId))
  }
  if (templateError && !found.length) throw templateError
  return found
}

/**
 * Returns for each offer whether the user already has the coupon. Coupons are recognised by their template. If none of
 * the user's coupons has a template id, they are recognised by their name.
 */
async function checkCouponsReceived(offers: Offer[]): Promise<boolean[]> {
  const userCoupons = isLoggedIn()
    ? getReplyRows(await listCoupons({ pageNo: 1, pageSize: 100 }).catch(returnNull))
    : []
  const templates = userCoupons.flatMap(({ templateId }) => templateId ?? [])
  const isOwnedByUser = ({ templateId, coupon }: Offer) =>
    templates.length ? templates.includes(templateId!) : userCoupons.some(({ name }) => name === coupon.name)
  return offers.map((offer) => offer.received || isOwnedByUser(offer))
}

// ---- Promotions --------------------------------------------------------------------------------------------------

/** Id of the promotion that is shown if no other promotion is valid for the product. */
const DEFAULT_ACTIVITY_ID = 4

interface Promotion {
  /** What the promotion requires, such as "满99元". */
  tag: string
  /** What the user gets, such as "减10元 + 送50积分". */
  description: string
}

function formatPromotionBenefits({
  discountPrice = 0,
  freeDelivery,
  point = 0,
  giveCouponTemplateCounts,
}: RewardRule): string[] {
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
    const benefits = formatPromotionBenefits(rule)
    return benefits.length ? { tag, description: benefits.join(' + ') } : []
  })
}

export const isActivityForProduct = (
  { productScope, productScopeValues }: RewardActivity,
  productId: number,
): boolean =>
  productScope === PROMOTION_SCOPE.EVERYTHING ||
  (productScope === PROMOTION_SCOPE.LISTED && !!productScopeValues?.includes(productId))

async function loadPromotions(productId: number): Promise<Promotion[]> {
  const activities = getReplyRows(await listRewardPromotions({ pageNo: 1, pageSize: 100 }).catch(returnNull))
  const promotions = activities
    .filter((activity) => isActivityForProduct(activity, productId))
    .flatMap(formatRewardActivity)
  if (promotions.length) return promotions
  const reply = await getRewardPromotion(DEFAULT_ACTIVITY_ID).catch(returnNull)
  return hasSucceeded(reply) && reply.data ? formatRewardActivity(reply.data) : []
}

/** Loads the coupons and promotions for a product, and lets the user claim the coupons. */
export function useOffers(productId: string, { runIfSignedIn }: Buying) {
  async function loadOffers() {
    const [coupons, promotions] = await Promise.all([loadCoupons(), loadPromotions(parseInt(productId, 10))])
    const validOffers = coupons.filter((offer) => !hasExpired(offer))
    const areReceived = await checkCouponsReceived(validOffers)
    return { coupons: validOffers.map((offer, index) => ({ ...offer, received: areReceived[index]! })), promotions }
  }
  const availableOffers = useRecord(async () => ({ code: 0, data: await loadOffers() }))

  async function claimOffer({ id, templateId, received }: Offer) {
    if (received) return showToast({ title: '已经领取过了' })
    const sendCouponClaim = () => claimCoupon(templateId ?? id)
    if (!(await sendOrShowError(sendCouponClaim, { loading: '领取中...', failed: '领取失败，请稍后重试' }))) return
    availableOffers.change(({ coupons }) => ({
      coupons: coupons.map((offer) => (offer.id === id ? { ...offer, received: true } : offer)),
    }))
    showToast({ title: '领取成功', icon: 'success' })
  }
  const receiveCoupon = (offer: Offer) => runIfSignedIn(`coupon ${offer.id}`, () => claimOffer(offer))
  return { availableOffers, receiveCoupon }
}
export type Offers = ReturnType<typeof useOffers>
