import { useTemplateRef } from 'vue'
import type CustomConfirm from '../components/CustomConfirm.vue'
import type CustomToast from '../components/CustomToast.vue'

export interface CustomToastOptions {
  message?: string
  type?: 'success' | 'error' | 'warning' | 'info' | 'loading' | 'light' | 'switch'
  /** Milliseconds; 0 and "loading" stay until the next one. */
  duration?: number
  /** The bar at the top. */
  simple?: boolean
  /** The box in the middle. */
  centered?: boolean
  /** On or off, for "light" and "switch". */
  switchState?: boolean
}

export interface ConfirmOptions {
  title: string
  content: string
  confirmText?: string
  cancelText?: string
}

/** How a page answers its user; what is handed one needs no component to speak. */
export interface Feedback {
  show(toast: CustomToastOptions): void
  hide(): void
  showConfirm(options: ConfirmOptions): Promise<boolean>
}

/** The page's own toast and question, which it draws as `customToast` and `customConfirm`. */
export function useFeedback(): Feedback {
  const customToast = useTemplateRef<InstanceType<typeof CustomToast>>('customToast')
  const customConfirm = useTemplateRef<InstanceType<typeof CustomConfirm>>('customConfirm')
  return {
    show: (toast) => customToast.value?.show(toast),
    hide: () => customToast.value?.hide(),
    showConfirm: (options) =>
      new Promise((resolve) => {
        if (!customConfirm.value) return resolve(false)
        customConfirm.value.show({ ...options, onConfirm: () => resolve(true), onCancel: () => resolve(false) })
      }),
  }
}
