import { withoutOfflineToasts } from '../../composables/useAutoRefresh'
import { hotWordsCache, listHotWords } from '../../data/community/post'
import { goToPage } from '../../services/go-to-page'
import { topPage } from '../../shell/page-stack'

/** ms that somebody may look at the door without a thought of their own. */
const PATIENCE = 800

/** Somebody has begun to look for something else, or may have by then. */
const isLate = () =>
  new Promise<null>((late) => {
    setTimeout(late, PATIENCE, null)
    // Not "click": the tap that opened the door would still arrive here.
    for (const sign of ['pointerdown', 'input']) addEventListener(sign, () => late(null), { once: true })
  })

/** What many look for: as this phone last heard it, else as the backend tells at once. */
async function findHotWords(): Promise<string[]> {
  const known = hotWordsCache.get<string[]>()
  if (known?.length) return known
  const reply = await Promise.race([withoutOfflineToasts(listHotWords).catch(() => null), isLate()])
  return reply?.data ?? []
}

/** The community shows posts at once: what has been written about the word that most look for, over its own door. */
export async function openCommunity(door: string): Promise<void> {
  if (!(await goToPage(door))) return
  const [keyword] = await findHotWords()
  if (keyword && topPage()?.fullPath === door) await goToPage('/pagesE/community/search-result', { keyword })
}
