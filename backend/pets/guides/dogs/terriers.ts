import { dog } from './dog'

/** Dogs that dig and catch rats. */
export default dog({})

/** Their guides are still to be written. */
export const toCome = [
  '雪纳瑞',
  '西高地白梗',
  '艾尔谷梗',
  '湖畔梗',
  '捷克梗',
  '凯恩梗',
  '曼彻斯特梗',
  '牛头梗',
  '诺福克梗',
  '诺维茨梗',
  '苏格兰梗',
  '威尔士梗',
]
