/**
 * Ids of the sample users. 小林 has a little of everything. The collector has very many spaces. The friend can use a
 * space that 小林 shares with her.
 */
export const XIAOLIN = 1
export const COLLECTOR = 2
export const FRIEND = 3

/**
 * Ids of sample users who write in the community. Their mobile numbers end with their ids, and they can sign in too.
 */
export const PERSON = { 阿树: 11, 青苔: 12, 老顾: 13, 汤圆: 14, 周医生: 15, 小满: 16, 植物社: 17 } as const

export const COMMUNITY_USERS: [id: number, nickname: string, face: string, signature: string][] = [
  [PERSON.阿树, '阿树的水下花园', 'man', '六十升水，一片小森林'],
  [PERSON.青苔, '青苔', 'woman-red-hair', '阴生植物爱好者'],
  [PERSON.老顾, '老顾养鱼四十年', 'old-man', '不急，水养好了鱼自然好'],
  [PERSON.汤圆, '汤圆不圆', 'woman-curly-hair', '两只六角恐龙的室友'],
  [PERSON.周医生, '周医生看异宠', 'vet', '异宠门诊，周一休息'],
  [PERSON.小满, '小满的水族箱', 'boy', ''],
  [PERSON.植物社, '慢慢长大植物社', 'gardener', '每月一次，换一盆没养过的回家'],
]
