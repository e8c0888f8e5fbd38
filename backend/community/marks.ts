import type { Id, Store } from '../core/store'
import { defineTable } from '../core/store'
import { sampleMarks } from './sample-marks'

/** What a user can put on something, or on another user; each at most once. */
export type MarkKind = 'like' | 'dislike' | 'favourite' | 'follow' | 'view'

interface Mark {
  id: string
  userId: number
  kind: MarkKind
  /** A user for "follow", else something written: that has its id to itself among all kinds of writings. */
  of: Id
  /** Kind and thing together, to find all marks on one thing. */
  place: string
  createTime: number
}

const placeOf = (kind: MarkKind, of: Id) => `${kind} ${of}`

const markOf = (userId: number, kind: MarkKind, of: Id, createTime: number): Mark => {
  const place = placeOf(kind, of)
  return { id: `${userId} ${place}`, userId, kind, of, place, createTime }
}

const MARKS = defineTable<Mark>('marks', () =>
  sampleMarks().map(([userId, kind, of], index, { length }) =>
    markOf(userId, kind, of, Date.now() - (length - index) * 3_600_000),
  ),
)

export function marksOf(store: Store) {
  const all = store.open(MARKS)
  const has = (userId: Id | undefined, kind: MarkKind, of: Id) => !!all.get(`${userId} ${placeOf(kind, of)}`)

  return {
    has,
    /** 1 or 0, as records tell it. */
    status: (userId: Id | undefined, kind: MarkKind, of: Id) => (has(userId, kind, of) ? 1 : 0),
    count: (kind: MarkKind, of: Id) => all.where('place', placeOf(kind, of)).length,
    /** On a thing, the latest first. */
    on: (kind: MarkKind, of: Id) => all.where('place', placeOf(kind, of)).reverse(),
    /** Of a user, the latest first. */
    by: (userId: Id, kind: MarkKind) =>
      all
        .where('userId', userId)
        .filter((mark) => mark.kind === kind)
        .reverse(),

    set(userId: number, kind: MarkKind, of: Id, isSet: boolean) {
      const mark = markOf(userId, kind, of, Date.now())
      if (!isSet) all.remove(mark.id)
      else if (!all.get(mark.id)) all.add(mark)
    },

    /** The thing is gone. */
    forget(of: Id, kinds: MarkKind[] = ['like', 'dislike', 'favourite', 'view']) {
      for (const kind of kinds) for (const { id } of all.where('place', placeOf(kind, of))) all.remove(id)
    },
  }
}
