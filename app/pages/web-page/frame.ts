import { HOME_PAGE } from '../../first-pages'
import { serviceHost } from '../../settings'

/** What a page from outside may do: nothing that reaches the app around it. */
const SANDBOX_PERMISSIONS = 'allow-scripts allow-forms allow-downloads allow-popups allow-popups-to-escape-sandbox'

const APP_PAGE_PATH = /^\/pages[A-Z]?\//
/** In a package the app's pages do not come from the service. */
const APP_ORIGINS = [location.origin, new URL(serviceHost).origin]

type Target = { page: string } | { address: string; sandbox: string; isForeign: boolean }

/** Null where the address is none. Phones of 2023 have no `URL.canParse`. */
function parseUrl(url: string): URL | null {
  try {
    return new URL(url, serviceHost)
  } catch {
    return null
  }
}

/**
 * How to show an address that anybody may have given: as a page of the app, or in a frame. Null when it is neither that
 * nor http or https.
 */
export function findTarget(url = ''): Target | null {
  const target = /^(https?:\/)?\//i.test(url) && parseUrl(url)
  if (!target) return null
  const { origin, href, pathname, search } = target
  const isForeign = !APP_ORIGINS.includes(origin)
  if (!isForeign && pathname === '/') return { page: HOME_PAGE }
  if (!isForeign && APP_PAGE_PATH.test(pathname)) return { page: pathname + search }
  // A frame with a page from the app's own host could reach out of its sandbox if it had that right as well.
  return {
    address: href,
    isForeign,
    sandbox: isForeign ? `${SANDBOX_PERMISSIONS} allow-same-origin` : SANDBOX_PERMISSIONS,
  }
}

/** The title in what a page has posted, alone or in a list; the last one counts. */
export function findPostedTitle(postedData: unknown): string {
  const titles = [postedData].flat().map((message) => {
    const { __type, title } = Object(message) as { __type?: unknown; title?: unknown }
    return __type === 'title' && typeof title === 'string' ? title : ''
  })
  return titles.filter(Boolean).at(-1) ?? ''
}
