import { reactive } from 'vue'

interface Question {
  title: string
  content: string
  icon: string
  theme?: 'success' | 'error'
}

/**
 * One dialog for every question of a page: `<ConfirmModal v-bind="dialog" />`. It stays open until the deed has worked.
 *
 *     ask({ title: '删除宠物', content: '确定要删除吗？', icon: 'ri:delete-bin-line', theme: 'error' }, () =>
 *       attempt(() => deletePet(id), { failed: '删除失败' }),
 *     )
 */
export function useConfirm() {
  let action: () => Promise<boolean>
  const dialog = reactive({
    visible: false,
    loading: false,
    title: '',
    content: '',
    icon: '',
    theme: 'success' as Question['theme'],
    'onUpdate:visible': (visible: boolean) => void (dialog.visible = visible),
    async onConfirm() {
      dialog.loading = true
      try {
        if (await action()) dialog.visible = false
      } finally {
        dialog.loading = false
      }
    },
  })

  /** `whenConfirmed` answers true when it worked; if not, the user may try again. */
  function ask(question: Question, whenConfirmed: () => Promise<boolean>) {
    Object.assign(dialog, { theme: 'success', ...question, visible: true })
    action = whenConfirmed
  }

  return { dialog, ask }
}
export type Ask = ReturnType<typeof useConfirm>['ask']
