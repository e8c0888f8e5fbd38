import { dog } from './dog'

/** Small dogs that were bred to keep people company. */
export default dog({})

/** Their guides are still to be written. */
export const toCome = [
  '贵宾犬',
  '比熊',
  '法国斗牛犬',
  '博美犬',
  '约克夏梗',
  '吉娃娃',
  '西施犬',
  '巴哥犬',
  '马尔济斯犬',
  '蝴蝶犬',
  '波士顿梗',
  '藏狮犬',
  '查理王猎犬',
  '冠毛犬',
  '京巴犬',
  '拉萨犬',
  '迷你杜宾犬',
  '日本狆',
  '丝毛梗',
  '西藏猎犬',
  '意大利灵缇',
]
