import { computed, inject, onScopeDispose, type InjectionKey, type ShallowRef } from 'vue'
import type { OpenPage, PageHooks } from './page-stack'
import type { ShareCard } from './simulated-phone'

export const PAGE_KEY: InjectionKey<OpenPage> = Symbol('page')

export const PAGE_ELEMENT_KEY: InjectionKey<Readonly<ShallowRef<HTMLElement | null>>> = Symbol('page element')

/** The page that this component is on; null when it is drawn outside any page. */
export const usePage = (): OpenPage | null => inject(PAGE_KEY, null)

/** Where dialogs and sheets are drawn: above all of their page, and gone from the screen with it. */
export function usePageElement() {
  const element = inject(PAGE_ELEMENT_KEY, null)
  return computed(() => element?.value ?? document.body)
}

function addHook<Name extends keyof PageHooks>(name: Name, hook: PageHooks[Name][number]): void {
  const page = usePage()
  if (!page) return
  const hooks = page.hooks[name] as (typeof hook)[]
  hooks.push(hook)
  onScopeDispose(() => void hooks.splice(hooks.indexOf(hook), 1))
}

/**
 * Life of a page. Load and show run once its set-up is done and before it is first drawn.
 * A component that joins later hears only what comes after it.
 */
export const onLoad = (hook: (query: Record<string, string>) => void) => addHook('load', hook)
/** The page comes to the front: first display, return from another page, return of the app. */
export const onShow = (hook: () => void) => addHook('show', hook)
export const onHide = (hook: () => void) => addHook('hide', hook)
/** The page is closed for good. */
export const onUnload = (hook: () => void) => addHook('unload', hook)
/** The phone's back key or gesture; answer true to stay. */
export const onBackPress = (hook: () => boolean | void) => addHook('backPress', hook)
export const onReachBottom = (hook: () => void) => addHook('reachBottom', hook)
export const onPageScroll = (hook: (position: { scrollTop: number }) => void) => addHook('pageScroll', hook)
/** What the phone's own share menu sends of this page. */
export const onShareCard = (hook: () => ShareCard) => addHook('shareCard', hook)
