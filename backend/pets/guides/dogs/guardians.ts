import { dog } from './dog'

/** Dogs that guard and pull, most of them large. */
export default dog({})

/** Their guides are still to be written. */
export const toCome = [
  '杜宾犬',
  '英国斗牛犬',
  '伯恩山犬',
  '波尔多犬',
  '藏獒',
  '大白熊犬',
  '大丹犬',
  '德国宾莎犬',
  '杜高犬',
  '卡斯罗犬',
  '可蒙犬',
  '库瓦兹犬',
  '兰波格犬',
  '罗威纳犬',
  '纽芬兰犬',
  '圣伯纳犬',
]
