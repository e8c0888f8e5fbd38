import { reactive, shallowReactive } from 'vue'

export interface ToastOptions {
  title: string
  icon?: 'none' | 'success' | 'error'
  position?: 'center' | 'bottom'
  /** Milliseconds. */
  duration?: number
  /** Touches do not reach the page while it shows. */
  mask?: boolean
}

export interface DialogOptions {
  title?: string
  content?: string
  showCancel?: boolean
  cancelText?: string
  confirmText?: string
  /** The deed cannot be undone. */
  danger?: boolean
}

/** What lies above the pages; drawn by `FeedbackLayer`. */
export const feedback = reactive({
  toast: null as ToastOptions | null,
  loading: null as { title: string } | null,
})

interface OpenDialog extends DialogOptions {
  settle: (confirmed: boolean) => void
}
interface OpenSheet {
  items: string[]
  settle: (index: number) => void
}
export const dialogs = shallowReactive<OpenDialog[]>([])
export const sheets = shallowReactive<OpenSheet[]>([])

let toastTimer: ReturnType<typeof setTimeout> | undefined

/** One toast at a time: a new one replaces the old. */
export function showToast(options: ToastOptions): void {
  clearTimeout(toastTimer)
  feedback.toast = options
  toastTimer = setTimeout(hideToast, options.duration ?? 1500)
}

export function hideToast(): void {
  clearTimeout(toastTimer)
  feedback.toast = null
}

/** Covers the page until `hideLoading`. */
export function showLoading(title: string): void {
  feedback.loading = { title }
}

export function hideLoading(): void {
  feedback.loading = null
}

/** A system dialog: true when confirmed. */
export function showDialog(options: DialogOptions): Promise<boolean> {
  return new Promise((resolve) => {
    const dialog: OpenDialog = {
      ...options,
      settle(confirmed) {
        dialogs.splice(dialogs.indexOf(dialog), 1)
        resolve(confirmed)
      },
    }
    dialogs.push(dialog)
  })
}

/** A system sheet of choices: the index of the tapped one, -1 when dismissed. */
export function showActionSheet(items: string[]): Promise<number> {
  return new Promise((resolve) => {
    const sheet: OpenSheet = {
      items,
      settle(index) {
        sheets.splice(sheets.indexOf(sheet), 1)
        resolve(index)
      },
    }
    sheets.push(sheet)
  })
}

/** The phone's "back" puts away what lies on top; false when there is nothing. */
export function dismissTop(): boolean {
  const [sheet, dialog] = [sheets.at(-1), dialogs.at(-1)]
  if (sheet) sheet.settle(-1)
  else dialog?.settle(false)
  return !!(sheet ?? dialog)
}
