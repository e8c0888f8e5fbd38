import { createApp, h, ref } from 'vue'
import { PAGE_ELEMENT_KEY } from '../shell/page'
import BottomSheet from './dialogs/BottomSheet.vue'
import ConfirmModal from './dialogs/ConfirmModal.vue'

/**
 * Opens a sheet and a dialog and removes them before they are visible. The first dialog after the start of the app is
 * slow, because its code must be compiled and its fonts loaded. Doing this in advance lets the first dialog that the
 * user opens appear at once.
 */
export function preloadDialogs(): void {
  const container = document.body.appendChild(document.createElement('div'))
  const app = createApp(() => [
    h(BottomSheet, { open: true, title: '选择', cancelText: '取消', confirmText: '确定' }),
    h(ConfirmModal, { visible: true, title: '提示', content: '确定' }),
  ])
  app.provide(PAGE_ELEMENT_KEY, ref(container))
  app.mount(document.createElement('div'))
  // Reading a size makes the browser lay out the texts, which loads the fonts.
  container.getBoundingClientRect()
  app.unmount()
  container.remove()
}
