import { onScopeDispose, watch, type Ref } from 'vue'
import { withoutErrorToasts } from '../services/request'
import { isConnected, onNetworkChange } from '../shell/network'
import { usePage } from '../shell/page'
import { onLateEnd } from '../shell/page-stack'

/** What `usePagedList` and `useRecord` have in common. */
export interface Loaded {
  isKnown: Readonly<Ref<boolean>>
  isLoading: Readonly<Ref<boolean>>
  trouble: Readonly<Ref<string>>
  /** Asking again is of no use. */
  isGone?: Readonly<Ref<boolean>>
  refresh: () => Promise<unknown>
}

/** Runs a task regularly while the page is in front. Nobody is told when its calls fail. */
export function useWhileShown(milliseconds: number, task: () => void): void {
  const page = usePage()
  let timer: ReturnType<typeof setInterval> | undefined
  const stop = () => clearInterval(timer)
  watch(
    () => page?.shown ?? true,
    (isShown) => {
      stop()
      if (isShown) timer = setInterval(withoutErrorToasts, milliseconds, task)
    },
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(stop)
}

/** For what a page asks by itself and says itself when the network is gone: there is no toast about it as well. */
export const askUnbidden = <Result>(ask: () => Result): Result => (isConnected() ? ask() : withoutErrorToasts(ask))

/** Mostly an answer was only lost on the way. */
const UNTIL_SECOND_TRY = 1000
const UNTIL_NEXT_TRY = 10_000

/**
 * After a failure asks again: a second later, then every ten seconds while the page is in front, and when the network
 * returns.
 */
export function useSecondTries(loaded: () => Omit<Loaded, 'isKnown'>): void {
  const page = usePage()
  function tryAgain() {
    const { trouble, isLoading, isGone, refresh } = loaded()
    if ((page?.shown ?? true) && trouble.value && !isGone?.value && !isLoading.value) void refresh()
  }
  useWhileShown(UNTIL_NEXT_TRY, tryAgain)
  onScopeDispose(onNetworkChange(() => withoutErrorToasts(tryAgain)))

  let secondTry: ReturnType<typeof setTimeout> | undefined
  const stopSecondTry = () => clearTimeout(secondTry)
  watch(
    () => loaded().trouble.value,
    (trouble) => {
      stopSecondTry()
      if (trouble) secondTry = setTimeout(withoutErrorToasts, UNTIL_SECOND_TRY, tryAgain)
    },
  )
  onScopeDispose(stopSecondTry)
}

/** Asks whenever the page comes to the front. What the page already says, or will say at once, needs no toast. */
export function useUpkeep(loaded: () => Loaded): void {
  const page = usePage()
  function ask({ trouble, refresh }: Loaded) {
    void (trouble.value ? withoutErrorToasts(refresh) : askUnbidden(refresh))
  }
  watch([loaded, () => page?.shown ?? true], ([now, isShown]) => isShown && ask(now), {
    immediate: true,
    flush: 'sync',
  })
  onScopeDispose(onLateEnd(() => (page?.shown ?? true) && ask(loaded())))
  useSecondTries(loaded)
}
