import { useAskUser, type Question } from '../shell/overlays'
import { onBackPress, usePage } from '../shell/page'
import { closePage } from '../shell/page-stack'

/** Asks whether the user wants to leave a page without saving their changes. */
export const LEAVE_QUESTION = {
  title: '放弃修改？',
  content: '刚才的修改还没有保存。',
  confirmText: '放弃',
  cancelText: '继续编辑',
  theme: 'error',
} as const

/**
 * Asks for confirmation before the user leaves a page with unsaved changes. Call `leave` from the page's own back
 * button. `discardDraft` is called when the user leaves.
 */
export function useLeaveConfirmation(
  hasUnsavedChanges: () => boolean,
  discardDraft = () => {},
  question: Question = LEAVE_QUESTION,
) {
  const page = usePage()!
  const askUser = useAskUser()

  async function leavePageIfConfirmed() {
    if (hasUnsavedChanges() && !(await askUser(question))) return
    discardDraft()
    await closePage(page)
  }
  /** Returns true if the page must stay open until the user has answered the question. */
  function askBeforeGoingBack(): boolean {
    const mustAsk = hasUnsavedChanges()
    if (mustAsk) void leavePageIfConfirmed()
    else discardDraft()
    return mustAsk
  }
  onBackPress(askBeforeGoingBack)
  return { leave: leavePageIfConfirmed }
}
