import { defineTable, type Store } from '../core/store'

interface SearchedWord {
  id: string
  count: number
  /** Ids of the users who have searched for the word on the day `day`. */
  seekers?: string[]
  day?: string
}

/** Popular words of a new installation. Each of them finds sample posts. */
const SEARCHED_WORDS = defineTable<SearchedWord>('searched-words', () =>
  ['晒太阳', '多肉', '冬天', '猫咪', '养鱼', '水草', '陆龟', '阳台'].map((id, index) => ({
    id,
    count: 360 - index * 20,
  })),
)
const MAX_WORDS = 5000
const MAX_WORD_LENGTH = 20

/**
 * Counts which words users search for. A user counts once a day for each word, so nobody can make a word popular alone.
 */
export function createSearchStatistics(store: Store) {
  const table = store.open(SEARCHED_WORDS)
  return {
    /** Counts a search. `searcherId` contains the id of a user, or the IP address of a guest. */
    countSearch(word: string, searcherId: string) {
      const entry = table.get(word)
      const day = new Date().toDateString()
      const searcherIds = entry?.day === day ? (entry.seekers ?? []) : []
      if (word.length > MAX_WORD_LENGTH || searcherIds.includes(searcherId)) return
      table.add({ id: word, count: (entry?.count ?? 0) + 1, day, seekers: [...searcherIds, searcherId] })
      // Removes the rarest word, so that nobody can push out the others with many new words.
      const entries = table.getAllRecords()
      if (entries.length > MAX_WORDS)
        table.remove(entries.reduce((rarest, entry) => (entry.count < rarest.count ? entry : rarest)).id)
    },
    getMostSearched: (maxCount: number) =>
      table
        .getAllRecords()
        .sort((a, b) => b.count - a.count)
        .slice(0, maxCount)
        .map(({ id }) => id),
  }
}
