import { dog } from './dog'

/** Dogs that find, point at and fetch birds. */
export default dog({})

/** Their guides are still to be written. */
export const toCome = [
  '金毛寻回犬',
  '拉布拉多',
  '爱尔兰雪达犬',
  '不列塔尼犬',
  '德国短毛指示犬',
  '卷毛寻回犬',
  '可卡犬',
  '葡萄牙水犬',
  '史宾格犬',
  '田野小猎犬',
  '威玛猎犬',
  '维兹拉犬',
]
