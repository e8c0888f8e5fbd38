import { createApp, h, ref } from 'vue'
import { PAGE_ELEMENT_KEY } from '../shell/page'
import BottomSheet from './dialogs/BottomSheet.vue'
import ConfirmModal from './dialogs/ConfirmModal.vue'

/**
 * Opens a sheet and a dialog and takes them away before they are drawn. The first ones of a run compile code and load
 * fonts for longer than a tap may wait for its answer, so this is done before anybody taps.
 */
export function rehearse(): void {
  const stage = document.body.appendChild(document.createElement('div'))
  const app = createApp(() => [
    h(BottomSheet, { open: true, title: '选择', cancelText: '取消', confirmText: '确定' }),
    h(ConfirmModal, { visible: true, title: '提示', content: '确定' }),
  ])
  app.provide(PAGE_ELEMENT_KEY, ref(stage))
  app.mount(document.createElement('div'))
  // Asking for a size lays the texts out.
  stage.getBoundingClientRect()
  app.unmount()
  stage.remove()
}
