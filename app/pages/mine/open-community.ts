import { withoutOfflineToasts } from '../../composables/useAutoRefresh'
import { popularSearchTermsCache, listPopularSearchTerms } from '../../data/community/post'
import { goToPage } from '../../services/go-to-page'
import { topPage } from '../../shell/page-stack'

/**
 * Maximum time in milliseconds to wait for the popular search words. After that, the list of posts doesn't open,
 * because the user may already want to search for something else.
 */
const MAX_WAIT_MS = 800

/** Resolves to null when the time is over, or as soon as the user touches the screen or types. */
const waitForTimeoutOrInput = () =>
  new Promise<null>((resolve) => {
    setTimeout(resolve, MAX_WAIT_MS, null)
    // Not `click`, because the tap that has opened the page would still trigger that event.
    for (const eventName of ['pointerdown', 'input']) addEventListener(eventName, () => resolve(null), { once: true })
  })

/**
 * Returns the most popular search words. Uses the cached ones if there are any. Otherwise requests them, and returns an
 * empty list if the user does something before the reply arrives.
 */
async function loadPopularSearchWords(): Promise<string[]> {
  const cachedWords = popularSearchTermsCache.getCachedData<string[]>()
  if (cachedWords?.length) return cachedWords
  const reply = await Promise.race([
    withoutOfflineToasts(listPopularSearchTerms).catch(() => null),
    waitForTimeoutOrInput(),
  ])
  return reply?.data ?? []
}

/**
 * Opens the search page of the community, and then a second page with the posts for the most popular search word. So
 * the user sees posts immediately, and can go back to the search page to look for something else.
 */
export async function openCommunitySearch(searchPagePath: string): Promise<void> {
  if (!(await goToPage(searchPagePath))) return
  const [keyword] = await loadPopularSearchWords()
  if (keyword && topPage()?.fullPath === searchPagePath) await goToPage('/pagesE/community/search-result', { keyword })
}
