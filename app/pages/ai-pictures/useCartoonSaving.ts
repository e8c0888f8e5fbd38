import { sendOrShowError } from '../../composables/send-or-show-error'
import { isSameCartoonImage } from '../../data/ai/picture'
import type { ApiResponse } from '../../services/reply'
import { oneAtATime } from '../../services/one-at-a-time'
import { showToast } from '../../shell/overlays'
import { usePage } from '../../shell/page'
import { closePage } from '../../shell/page-stack'
import type { CartoonTask } from './useCartoonTask'

interface CartoonSavingOptions {
  task: CartoonTask
  /** Returns why the cartoon can't be saved yet, or "". */
  getCartoonErrorMessage: () => string
  /** Returns the URL of the cartoon that the pet or space has now. */
  getCurrentCartoon: () => string | undefined
  saveCartoon: (picture: string) => Promise<ApiResponse>
  onSaved: (picture: string) => void
}

/** Handles the button "确认保存": replaces the old cartoon by the new one and closes the page. */
export function useCartoonSaving({
  task,
  getCartoonErrorMessage,
  getCurrentCartoon,
  saveCartoon,
  onSaved,
}: CartoonSavingOptions) {
  const page = usePage()!
  const { run: saveOnce, isRunning: isSaving } = oneAtATime((picture: string) =>
    sendOrShowError(() => saveCartoon(picture), { loading: '保存中...', failed: '保存失败' }),
  )

  /** Saves the new cartoon and closes the page. If that is impossible, shows a toast with the reason. */
  async function confirmAndSave() {
    const picture = task.generatedImageUrl.value
    const isAlreadySaved = isSameCartoonImage(getCurrentCartoon(), picture)
    const errorMessage =
      getCartoonErrorMessage() || (!picture && '请先生成卡通图') || (isAlreadySaved && '刚才已经保存过了')
    if (errorMessage) return showToast({ title: errorMessage })
    if (!(await saveOnce(picture))) return
    onSaved(picture)
    showToast({ title: '保存成功', icon: 'success' })
    task.clearResult()
    task.photo.clearPhoto()
    await closePage(page)
  }

  return { isSaving, confirmAndSave }
}
export type CartoonSaving = ReturnType<typeof useCartoonSaving>
