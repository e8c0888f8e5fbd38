import { overlays, hideToast, showToast, useAsk, type Question, type ToastOptions } from '../shell/overlays'

export interface CustomToastOptions extends Pick<
  ToastOptions,
  'type' | 'duration' | 'simple' | 'centered' | 'switchState'
> {
  message?: string
}

export interface ConfirmOptions {
  title: string
  content: string
  confirmText?: string
  /** Empty: there is nothing to decide. */
  cancelText?: string
  theme?: Question['theme']
}

/** How a page answers its user, for parts that are tested without a screen. */
export interface Feedback {
  show(toast: CustomToastOptions): void
  /** Ends the spinner. */
  hide(): void
  showConfirm(options: ConfirmOptions): Promise<boolean>
}

export function useFeedback(): Feedback {
  const ask = useAsk()
  return {
    show: ({ message, type = 'success', ...toast }) => showToast({ ...toast, type, title: message }),
    hide: () => overlays.toast?.type === 'loading' && hideToast(),
    showConfirm: ({ cancelText = '取消', ...question }) =>
      ask({ theme: cancelText ? 'error' : 'success', ...question, cancelText, showCancel: !!cancelText }),
  }
}
