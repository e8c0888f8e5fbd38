import { defineTable, type Id, type Store } from './store'

const DAY = 24 * 60 * 60_000

interface Tries {
  id: Id
  count: number
  since: number
}

export const defineTries = (name: string) => defineTable<Tries>(name)

/** Counts wrong guesses for a day, so that guessing stays hopeless. */
export function triesOf(store: Store, table: ReturnType<typeof defineTries>, most = 20) {
  const all = store.open(table)
  const isOver = ({ since }: Tries) => Date.now() - since >= DAY
  const countOf = (id: Id) => {
    const tries = all.get(id)
    return tries && !isOver(tries) ? tries.count : 0
  }
  return {
    areUsedUp: (id: Id) => countOf(id) >= most,
    count(id: Id) {
      all.removeOldest(isOver)
      if (countOf(id)) all.update(id, { count: countOf(id) + 1 })
      else all.add({ id, since: Date.now(), count: 1 })
    },
    forget: (id: Id) => void all.remove(id),
  }
}
