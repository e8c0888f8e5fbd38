import { dog } from './dog'

/** Dogs that hunt by nose or by eye. */
export default dog({})

/** Their guides are still to be written. */
export const toCome = [
  '腊肠犬',
  '比格犬',
  '大麦町犬',
  '阿富汗猎犬',
  '爱尔兰猎狼犬',
  '巴吉度猎犬',
  '俄罗斯猎狼犬',
  '法老王猎犬',
  '惠比特犬',
  '罗得西亚背脊犬',
  '萨路基猎犬',
  '灵缇犬',
]
