import { COLLECTOR, FRIEND, PERSON, XIAOLIN } from '../users/sample-people'
import type { Id } from '../core/store'
import type { MarkKind } from './marks'

/** 小林 and 周周 follow each other; 阿满 follows 小林, who does not follow him; and so on. */
const FOLLOWS: [follower: number, followed: number[]][] = [
  [XIAOLIN, [FRIEND, PERSON.周医生, PERSON.老顾]],
  [COLLECTOR, [XIAOLIN, FRIEND, PERSON.阿树, PERSON.老顾, PERSON.植物社]],
  [FRIEND, [XIAOLIN, PERSON.汤圆]],
  [PERSON.阿树, [XIAOLIN, PERSON.老顾, PERSON.青苔]],
  [PERSON.青苔, [PERSON.阿树, COLLECTOR]],
  [PERSON.老顾, [PERSON.阿树]],
  [PERSON.汤圆, [PERSON.周医生, XIAOLIN]],
  [PERSON.小满, [PERSON.阿树, PERSON.汤圆, XIAOLIN]],
]

/** Posts that 小林 wants to find again, the latest last. */
const FAVOURITES = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12]

export const sampleMarks = (): [userId: number, kind: MarkKind, of: Id][] => [
  ...FOLLOWS.flatMap(([follower, followed]) =>
    followed.map((one): [number, MarkKind, Id] => [follower, 'follow', one]),
  ),
  ...FAVOURITES.map((post): [number, MarkKind, Id] => [XIAOLIN, 'favourite', post]),
  [XIAOLIN, 'like', 21],
  [XIAOLIN, 'like', 1001],
  [XIAOLIN, 'like', 202],
]
