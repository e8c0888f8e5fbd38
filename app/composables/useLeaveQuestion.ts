import { useAsk, type Question } from '../shell/overlays'
import { onBackPress, usePage } from '../shell/page'
import { closePage } from '../shell/page-stack'

/** For whoever is about to lose what they have changed. */
export const LEAVE_QUESTION = {
  title: '放弃修改？',
  content: '刚才的修改还没有保存。',
  confirmText: '放弃',
  cancelText: '继续编辑',
  theme: 'error',
} as const

/**
 * Asks before the user leaves a page on which something is changed and not yet saved. The page's own back button calls
 * `leave`; `discard` forgets the draft.
 */
export function useLeaveQuestion(isChanged: () => boolean, discard = () => {}, question: Question = LEAVE_QUESTION) {
  const page = usePage()!
  const ask = useAsk()

  async function leave() {
    if (isChanged() && !(await ask(question))) return
    discard()
    await closePage(page)
  }
  onBackPress(() => {
    const isHeld = isChanged()
    if (isHeld) void leave()
    else discard()
    return isHeld
  })
  return { leave }
}
