import type { ReviewRecord } from '../../../data/shop/review'
import type { SpuRecord } from '../../../data/shop/product'

/** The product page shows this sample if it is opened without a product id. */
export const SAMPLE_PRODUCT: SpuRecord = {
  id: 0,
  name: '智能猫砂盆',
  introduction: '自动清理，体重和次数记在手机里',
  description: '<p>它走开五分钟后才开始清理，清理时只要有一点动静就停下。</p>',
  price: 89900,
  marketPrice: 129900,
  picUrl: '',
  sliderPicUrls: [],
  stock: 0,
  salesCount: 0,
}
export const SAMPLE_PICTURES = [
  '/static/cat/1.png',
  '/static/cat/2.png',
  '/static/shebei/msp.png',
  '/static/lvluo/1.jpg',
]

const createProperty = (propertyId: number, propertyName: string, valueName: string) => ({
  propertyId,
  propertyName,
  valueId: propertyId,
  valueName,
})
export const SAMPLE_REVIEWS: ReviewRecord[] = [
  {
    id: 1,
    userNickname: '豆***家',
    scores: 5,
    content: '两只猫第二天就习惯了，屋里没有味道了。',
    picUrls: ['/static/shebei/msp.png'],
    createTime: '2025-08-12 20:14',
    skuProperties: [createProperty(1, '颜色', '白色')],
  },
  {
    id: 2,
    userNickname: '南***下',
    userAvatar: '/static/cat/3.png',
    scores: 5,
    content: '出差三天回来，砂盆还是干净的。',
    picUrls: ['/static/cat/2.png'],
    createTime: '2025-08-03 08:37',
    skuProperties: [createProperty(1, '颜色', '灰色'), createProperty(2, '尺寸', '大号')],
  },
  {
    id: 3,
    userNickname: '阿***满',
    userAvatar: '/static/cat/4.png',
    scores: 4,
    content: '个头不小，买之前先量一量位置。',
    createTime: '2025-07-21 12:46',
    skuProperties: [createProperty(1, '颜色', '白色')],
  },
]
