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
  const now = (id: Id) => {
    const tries = all.get(id)
    return tries && Date.now() - tries.since < DAY ? tries : undefined
  }
  return {
    areUsedUp: (id: Id) => (now(id)?.count ?? 0) >= most,
    count(id: Id) {
      for (const old of all.filter((one) => !now(one.id))) all.remove(old.id)
      all.add({ id, since: Date.now(), ...now(id), count: (now(id)?.count ?? 0) + 1 })
    },
    forget: (id: Id) => void all.remove(id),
  }
}
