import { createApp, h, ref } from 'vue'
import { PAGE_ELEMENT_KEY } from '../shell/page'
import BottomSheet from './BottomSheet.vue'
import DialogFrame from './DialogFrame.vue'

/**
 * Opens a sheet and a dialog that nobody sees. The first one of a run compiles code and loads fonts for longer than a
 * tap may wait for its answer, so this is done before anybody taps.
 */
export function rehearse(): void {
  const stage = document.createElement('div')
  stage.inert = true
  stage.style.visibility = 'hidden'
  document.body.append(stage)
  const texts = { open: true, title: '选择', cancelText: '取消', confirmText: '确定' }
  const app = createApp(() => [h(BottomSheet, texts), h(DialogFrame, { ...texts, icon: ' ', content: '提示' })])
  app.provide(PAGE_ELEMENT_KEY, ref(stage))
  app.mount(document.createElement('div'))
  requestAnimationFrame(() => {
    app.unmount()
    stage.remove()
  })
}
