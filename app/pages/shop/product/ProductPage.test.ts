import { afterEach, expect, test, vi } from 'vitest'
import type { RewardActivity } from '../../../data/shop/reward'
import { saveLoginData } from '../../../services/session'
import { stubBackend } from '../../../testing/backend'
import { mountPage, tapButton } from '../../../testing/mount'
import { processRichText } from './product-text'
import ProductPage from './ProductPage.vue'
import { isActivityForProduct, formatRewardActivity } from './useOffers'

afterEach(() => void vi.unstubAllGlobals())

test('separates the pictures of a description from its text and keeps their order', () => {
  const html = `<p>一</p><IMG alt="x" src = ' /a.jpg '><img data-src="/no.jpg"><p>二</p><img src="/b.jpg?x=1&y=2"/>`
  expect(processRichText(html)).toEqual({ text: '<p>一</p><p>二</p>', pictures: ['/a.jpg', '/b.jpg?x=1&y=2'] })
  expect(processRichText(null)).toEqual({ text: '', pictures: [] })
})

test.each<[Partial<RewardActivity>, boolean, string[]]>([
  [{ rules: [{ limit: 9900, discountPrice: 1050, point: 50 }] }, true, ['满99元', '减11元 + 送50积分']],
  [{ conditionType: 2, rules: [{ limit: 3, freeDelivery: true }, { limit: 5 }] }, true, ['满3件', '免配送']],
  [{ productScope: 1, productScopeValues: [7], rules: [] }, true, []],
  [{ productScope: 1, productScopeValues: ['7' as never] }, false, []],
  [{ productScope: 3, rules: [{ limit: 100, giveCouponTemplateCounts: { 1: 2, 2: 1 } }] }, false, ['满1元', '送3张券']],
])(
  'for the promotion %o, says whether it is for product 7 (%s) and lists the texts %o',
  (fields, isForProduct, texts) => {
    const activity = { id: 1, productScope: 2, conditionType: 10, ...fields }
    expect(isActivityForProduct(activity, 7)).toBe(isForProduct)
    expect(formatRewardActivity(activity).flatMap(({ tag, description }) => [tag, description])).toEqual(texts)
  },
)

test('without coupon templates, offers single coupons that have not expired, and claims them by their template id', async () => {
  saveLoginData({ userId: 1, accessToken: 'token' })
  const coupon = { discountType: 1, discountPrice: 500, status: 1, validStartTime: 1, validEndTime: Date.now() + 9e6 }
  const userCoupons: Record<string, unknown> = {
    1: { ...coupon, id: 1, templateId: 71, name: '还在' },
    2: { ...coupon, id: 2, templateId: 72, name: '过期', validEndTime: '2025-12-31 23:59:59' },
  }
  const calls = stubBackend({
    'GET /app-api/product/spu/get-detail': { code: 0, data: { id: 7, name: '鱼粮', price: 100, picUrl: '/a.jpg' } },
    'GET /app-api/promotion/coupon/get': ({ query }: { query: { id: string } }) =>
      userCoupons[query.id] ? { code: 0, data: userCoupons[query.id] } : { code: 404, msg: '没有' },
    'POST /app-api/promotion/coupon/take': { code: 0 },
  })
  const { host } = mountPage(ProductPage, '/pages/test/test?id=7')
  await vi.waitFor(() => expect(host.textContent).toContain('鱼粮'))
  await tapButton('领券')
  await vi.waitFor(() => expect(host.textContent).toContain('还在'))
  expect(host.textContent).not.toContain('过期')
  await tapButton('领取还在')
  await vi.waitFor(() => expect(host.textContent).toContain('已领取'))
  expect(calls.find(({ path }) => path.endsWith('/take'))).toMatchObject({
    query: { templateId: '71' },
    body: { templateId: 71 },
  })
})

test('keeps the favourite that the user has changed before the backend returns the old state', async () => {
  saveLoginData({ userId: 1, accessToken: 'token' })
  let sendReply = (_reply: unknown) => {}
  stubBackend({
    'GET /app-api/product/spu/get-detail': { code: 0, data: { id: 7, name: '鱼粮', price: 100, picUrl: '/a.jpg' } },
    'GET /app-api/product/favorite/exits': () => new Promise((resolve) => (sendReply = resolve)),
    'POST /app-api/product/favorite/create': { code: 0 },
  })
  const { host } = mountPage(ProductPage, '/pages/test/test?id=7')
  const heart = await vi.waitUntil(() => host.querySelector('[aria-label="收藏"]'))
  await tapButton('收藏')
  await vi.waitFor(() => expect(heart.getAttribute('aria-pressed')).toBe('true'))
  sendReply({ code: 0, data: false })
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(heart.getAttribute('aria-pressed')).toBe('true')
})
