import { reactive } from 'vue'

interface Question {
  title: string
  content: string
  icon: string
  theme?: 'success' | 'error'
}

/** One dialog for every question of a page. It stays open until the deed has worked. */
export function useConfirm() {
  const dialog = reactive({
    visible: false,
    loading: false,
    title: '',
    content: '',
    icon: '',
    theme: 'success' as const,
  })
  let action: () => Promise<boolean>

  function ask(question: Question, whenConfirmed: () => Promise<boolean>) {
    Object.assign(dialog, { theme: 'success', ...question, visible: true })
    action = whenConfirmed
  }
  async function confirm() {
    dialog.loading = true
    const isDone = await action()
    dialog.loading = false
    if (isDone) dialog.visible = false
  }

  return { dialog, ask, confirm }
}
export type Ask = ReturnType<typeof useConfirm>['ask']
