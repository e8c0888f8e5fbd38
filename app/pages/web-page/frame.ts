import { HOME_PAGE } from '../../first-pages'
import { serviceHost } from '../../settings'

/** Permissions for the page in the iframe. None of them gives it access to the app. */
const SANDBOX_PERMISSIONS = 'allow-scripts allow-forms allow-downloads allow-popups allow-popups-to-escape-sandbox'

const APP_PAGE_PATH = /^\/pages[A-Z]?\//
/**
 * Origins of the app's own pages. In the packaged app, the pages are loaded from the phone and not from `serviceHost`.
 */
const APP_ORIGINS = [location.origin, new URL(serviceHost).origin]

type Target = { page: string } | { url: string; sandbox: string; isForeign: boolean }

/** Parses a URL. Returns null if it is invalid. Phones from 2023 don't have `URL.canParse`. */
function parseUrl(url: string): URL | null {
  try {
    return new URL(url, serviceHost)
  } catch {
    return null
  }
}

/**
 * Decides how a URL from any source is opened: as a page of the app, or in an iframe. Returns null if it is not
 * allowed, because it is neither a page of the app nor an http or https URL.
 */
export function findLinkTarget(url = ''): Target | null {
  const target = /^(https?:\/)?\//i.test(url) && parseUrl(url)
  if (!target) return null
  const { origin, href, pathname, search } = target
  const isForeign = !APP_ORIGINS.includes(origin)
  if (!isForeign && pathname === '/') return { page: HOME_PAGE }
  if (!isForeign && APP_PAGE_PATH.test(pathname)) return { page: pathname + search }
  // Only pages from other hosts get `allow-same-origin`. With it, a page from the app's own host could access the app
  // and remove its own sandbox.
  return {
    url: href,
    isForeign,
    sandbox: isForeign ? `${SANDBOX_PERMISSIONS} allow-same-origin` : SANDBOX_PERMISSIONS,
  }
}

/** Returns the title that the page in the iframe has sent, or "". If it has sent a list, the last title counts. */
export function findPostedTitle(postedData: unknown): string {
  const titles = [postedData].flat().map((message) => {
    const { __type, title } = Object(message) as { __type?: unknown; title?: unknown }
    return __type === 'title' && typeof title === 'string' ? title : ''
  })
  return titles.filter(Boolean).at(-1) ?? ''
}
