import { useTemplateRef } from 'vue'
import type CustomConfirm from '../../components/CustomConfirm.vue'
import type CustomToast from '../../components/CustomToast.vue'
import type { Feedback } from './device-link/types'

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
