import { sendOrShowError } from '../../composables/send-or-show-error'
import { isSameCartoonImage } from '../../data/ai/picture'
import type { ApiResponse } from '../../services/reply'
import { oneAtATime } from '../../services/one-at-a-time'
import { showToast } from '../../shell/overlays'
import { usePage } from '../../shell/page'
import { closePage } from '../../shell/page-stack'
import type { CartoonTask } from './useCartoonTask'

interface SavingNeeds {
  task: CartoonTask
  /** Why nothing can be saved yet; empty when it can. */
  obstacle: () => string
  /** The cartoon that is there already. */
  present: () => string | undefined
  save: (picture: string) => Promise<ApiResponse>
  saved: (picture: string) => void
}

/** "确认保存": the picture replaces the one before, and the page has done its work. */
export function useCartoonSaving({ task, obstacle, present, save, saved }: SavingNeeds) {
  const page = usePage()!
  const { run: saveOnce, isRunning: isSaving } = oneAtATime((picture: string) =>
    sendOrShowError(() => save(picture), { loading: '保存中...', failed: '保存失败' }),
  )

  async function confirmAndSave() {
    const picture = task.generatedImageUrl.value
    const isThere = isSameCartoonImage(present(), picture)
    const trouble = obstacle() || (!picture && '请先生成卡通图') || (isThere && '刚才已经保存过了')
    if (trouble) return showToast({ title: trouble })
    if (!(await saveOnce(picture))) return
    saved(picture)
    showToast({ title: '保存成功', icon: 'success' })
    task.forgetResult()
    task.photo.forget()
    await closePage(page)
  }

  return { isSaving, confirmAndSave }
}
export type CartoonSaving = ReturnType<typeof useCartoonSaving>
