import { computed, inject, onScopeDispose, type InjectionKey, type ShallowRef } from 'vue'
import type { OpenPage, PageHooks } from './page-stack'
import type { ShareCard } from './simulated-phone'

export const PAGE_KEY: InjectionKey<OpenPage> = Symbol('page')

export const PAGE_ELEMENT_KEY: InjectionKey<Readonly<ShallowRef<HTMLElement | null>>> = Symbol('page element')

/** Returns the page that contains this component, or null if the component is outside of all pages. */
export const usePage = (): OpenPage | null => inject(PAGE_KEY, null)

/**
 * Returns the element that dialogs and sheets are moved to. They then cover their whole page and disappear together
 * with it.
 */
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
 * Adds a function that runs once when the page is opened, with the query of its address. Like `onShow`, it runs after
 * the setup of the page's components and before the first rendering. A component that is created later misses it.
 */
export const onLoad = (hook: (query: Record<string, string>) => void) => addHook('onLoad', hook)
/**
 * Adds a function that runs whenever the page becomes visible: when it opens, when the user returns from another page,
 * and when the app returns to the foreground.
 */
export const onShow = (hook: () => void) => addHook('onShow', hook)
/** Adds a function that runs when another page covers this one, or the app goes to the background. */
export const onHide = (hook: () => void) => addHook('onHide', hook)
/** Adds a function that runs when the page is closed. */
export const onUnload = (hook: () => void) => addHook('onUnload', hook)
/**
 * Adds a function that runs when the user presses the phone's back key or swipes back. Return true to keep the page
 * open.
 */
export const onBackPress = (hook: () => boolean | void) => addHook('onBackPress', hook)
/** Adds a function that runs when the user has scrolled to the end of the page. */
export const onReachBottom = (hook: () => void) => addHook('onReachBottom', hook)
export const onPageScroll = (hook: (position: { scrollTop: number }) => void) => addHook('onPageScroll', hook)
/** Sets what the phone's share menu sends when the user shares this page. */
export const onShareCard = (hook: () => ShareCard) => addHook('onShareCard', hook)
