import { showToast } from '../shell/overlays'
import { onLoad, usePage } from '../shell/page'
import { closePage } from '../shell/page-stack'

/**
 * Closes the page if `value` is missing in its query, because the page can't know what to show then. `toastText` tells
 * the user the reason.
 */
export function useRequiredQuery(value: string | undefined, toastText: string): void {
  const page = usePage()!
  function closePageWithoutValue() {
    if (value) return
    showToast({ title: toastText })
    void closePage(page, 1500)
  }
  onLoad(closePageWithoutValue)
}
