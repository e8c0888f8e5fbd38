import { dog } from './dog'

/** Dogs that keep sheep and cattle together. */
export default dog({})

/** Their guides are still to be written. */
export const toCome = [
  '柯基',
  '边境牧羊犬',
  '德国牧羊犬',
  '喜乐蒂牧羊犬',
  '澳大利亚牧羊犬',
  '澳大利亚牧牛犬',
  '比利时牧羊犬',
  '比利时马林诺斯犬',
  '波利犬',
  '伯瑞犬',
  '恩特布赫山地犬',
  '佛兰德牧牛犬',
  '古代牧羊犬',
  '昆明犬',
  '蒲美尔犬',
  '瑞典柯基犬',
  '苏格兰牧羊犬',
]
