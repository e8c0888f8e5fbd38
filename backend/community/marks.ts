import type { Id, Store } from '../core/store'
import { defineTable } from '../core/store'
import { createSampleMarks } from './sample-marks'

/** Ways in which a user can mark a post, a comment, an answer or another user. Each is possible only once. */
export type MarkKind = 'like' | 'dislike' | 'favourite' | 'follow' | 'view'

interface Mark {
  id: string
  userId: number
  kind: MarkKind
  /** Id of a user for "follow", else of a post, comment or answer. These three never have the same id. */
  of: Id
  /** `kind` and `of` in one text, to find all marks of one kind for the same target quickly. */
  place: string
  createTime: number
}

const buildMarkKey = (kind: MarkKind, targetId: Id) => `${kind} ${targetId}`

const createMark = (userId: number, kind: MarkKind, targetId: Id, createTime: number): Mark => {
  const key = buildMarkKey(kind, targetId)
  return { id: `${userId} ${key}`, userId, kind, of: targetId, place: key, createTime }
}

const MARKS = defineTable<Mark>('marks', () =>
  createSampleMarks().map(([userId, kind, targetId], index, { length }) =>
    createMark(userId, kind, targetId, Date.now() - (length - index) * 3_600_000),
  ),
)

/** Returns functions to read, count and change the likes, favourites and other marks of users. */
export function createMarkAccess(store: Store) {
  const table = store.open(MARKS)
  const hasMarked = (userId: Id | undefined, kind: MarkKind, targetId: Id) =>
    !!table.get(`${userId} ${buildMarkKey(kind, targetId)}`)

  return {
    hasMarked,
    /** Returns 1 if the user has marked the target, otherwise 0. Replies contain this number. */
    getMarkStatus: (userId: Id | undefined, kind: MarkKind, targetId: Id) =>
      hasMarked(userId, kind, targetId) ? 1 : 0,
    countMarks: (kind: MarkKind, targetId: Id) => table.where('place', buildMarkKey(kind, targetId)).length,
    /** Returns the marks that a user, post, comment or answer has received, latest first. */
    getReceivedMarks: (kind: MarkKind, targetId: Id) => table.where('place', buildMarkKey(kind, targetId)).reverse(),
    /** Returns the marks that a user has given, latest first. */
    getGivenMarks: (userId: Id, kind: MarkKind) =>
      table
        .where('userId', userId)
        .filter((mark) => mark.kind === kind)
        .reverse(),

    setMark(userId: number, kind: MarkKind, targetId: Id, isSet: boolean) {
      const mark = createMark(userId, kind, targetId, Date.now())
      if (!isSet) table.remove(mark.id)
      else if (!table.get(mark.id)) table.add(mark)
    },

    /** Removes the marks of a user, post, comment or answer that was deleted. */
    removeReceivedMarks(targetId: Id, kinds: MarkKind[] = ['like', 'dislike', 'favourite', 'view']) {
      for (const kind of kinds)
        for (const { id } of table.where('place', buildMarkKey(kind, targetId))) table.remove(id)
    },
  }
}
