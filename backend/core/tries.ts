import { defineTable, type Id, type Store } from './store'

interface Tries {
  id: Id
  count: number
  since: number
}

export const defineTries = (name: string, { saved = true } = {}) => defineTable<Tries>(name, undefined, { saved })

/**
 * Counts what nobody may do without end in a day: wrong guesses, or, with an amount, bytes that somebody writes or
 * sends. Refuse if `areUsedUp(user.id)`, else `count(user.id, bytes)`, both before the first `await`: so many at once
 * can't go beyond `most` together. The last one may, so that nothing is too large by itself.
 */
export function triesOf(store: Store, table: ReturnType<typeof defineTries>, most = 20) {
  const all = store.open(table)
  // At midnight, since whoever has used them up is told to come back tomorrow.
  const isOver = ({ since }: Tries) => new Date(since).toDateString() !== new Date().toDateString()
  const countOf = (id: Id) => {
    const tries = all.get(id)
    return tries && !isOver(tries) ? tries.count : 0
  }
  return {
    areUsedUp: (id: Id) => countOf(id) >= most,
    /** A negative amount gives back what was not needed after all. */
    count(id: Id, amount = 1) {
      all.removeOldest(isOver)
      const count = Math.max(0, countOf(id) + amount)
      if (countOf(id)) all.update(id, { count })
      else all.add({ id, since: Date.now(), count })
    },
    forget: (id: Id) => void all.remove(id),
  }
}
