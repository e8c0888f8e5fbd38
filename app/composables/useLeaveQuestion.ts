import { useAsk } from '../shell/feedback'
import { onBackPress, usePage } from '../shell/page'
import { closePage } from '../shell/page-stack'

/**
 * Asks before the user leaves a page on which something is changed and not yet saved. The page's own back button calls
 * `leave`.
 */
export function useLeaveQuestion(isChanged: () => boolean) {
  const page = usePage()!
  const ask = useAsk()
  const question = {
    title: '放弃修改？',
    content: '刚才的修改还没有保存。',
    confirmText: '放弃',
    cancelText: '继续编辑',
    theme: 'error',
  } as const

  async function leave() {
    if (!isChanged() || (await ask(question))) await closePage(page)
  }
  onBackPress(() => {
    if (!isChanged()) return false
    void leave()
    return true
  })
  return { leave }
}
