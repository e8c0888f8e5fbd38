import { ref } from 'vue'
import { useAsk } from '../shell/feedback'
import { onBackPress, usePage } from '../shell/page'
import { closePage } from '../shell/page-stack'

/**
 * Asks before the user leaves a page that changes a record and has not been saved. `written` tells all that is on the
 * page; call `begin` once it shows what the backend knows. The page's own back button calls `leave`.
 */
export function useLeaveQuestion(written: () => unknown) {
  const page = usePage()!
  const ask = useAsk()
  const told = () => JSON.stringify(written())
  const saved = ref<string>()
  const isChanged = () => saved.value !== undefined && saved.value !== told()

  async function leave() {
    const isSure =
      !isChanged() ||
      (await ask({
        title: '放弃修改？',
        content: '刚才的修改还没有保存。',
        confirmText: '放弃',
        cancelText: '继续编辑',
        theme: 'error',
      }))
    if (isSure) await closePage(page)
  }
  onBackPress(() => {
    if (!isChanged()) return false
    void leave()
    return true
  })

  return { leave, begin: () => void (saved.value = told()) }
}
