import { COLLECTOR, FRIEND, PERSON, XIAOLIN } from '../users/sample-users'
import type { Id } from '../core/store'
import type { MarkKind } from './marks'

/** Who follows whom. The sample users 小林 and 周周, for example, follow each other. */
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

/** Ids of the posts that 小林 has marked as favourites, latest last. */
const FAVOURITES = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12]

export const createSampleMarks = (): [userId: number, kind: MarkKind, of: Id][] => [
  ...FOLLOWS.flatMap(([follower, followedIds]) =>
    followedIds.map((followedId): [number, MarkKind, Id] => [follower, 'follow', followedId]),
  ),
  ...FAVOURITES.map((postId): [number, MarkKind, Id] => [XIAOLIN, 'favourite', postId]),
  [XIAOLIN, 'like', 21],
  [XIAOLIN, 'like', 1001],
  [XIAOLIN, 'like', 202],
]
