import { defineTable, type Store } from '../core/store'

interface SearchedWord {
  id: string
  count: number
  /** Who has looked for it on its latest day. */
  seekers?: string[]
  day?: string
}

/** Each of them finds sample posts. */
const SEARCHED_WORDS = defineTable<SearchedWord>('searched-words', () =>
  ['晒太阳', '多肉', '冬天', '猫咪', '养鱼', '水草', '陆龟', '阳台'].map((id, index) => ({
    id,
    count: 360 - index * 20,
  })),
)
const MOST_WORDS = 5000
const LONGEST = 20

/** What people look for. A word of one person alone never gets far enough up to be shown. */
export function hotWordsOf(store: Store) {
  const words = store.open(SEARCHED_WORDS)
  return {
    /** Once a day for each who looks for it: a user by their id, a guest by their address. */
    count(id: string, seeker: string) {
      const known = words.get(id)
      const day = new Date().toDateString()
      const seekers = known?.day === day ? (known.seekers ?? []) : []
      if (id.length > LONGEST || seekers.includes(seeker)) return
      words.add({ id, count: (known?.count ?? 0) + 1, day, seekers: [...seekers, seeker] })
      // What hardly anybody looks for goes, so that nobody can crowd out the others with words of their own.
      const all = words.all()
      if (all.length > MOST_WORDS) words.remove(all.reduce((least, one) => (one.count < least.count ? one : least)).id)
    },
    hottest: (count: number) =>
      words
        .all()
        .sort((a, b) => b.count - a.count)
        .slice(0, count)
        .map(({ id }) => id),
  }
}
