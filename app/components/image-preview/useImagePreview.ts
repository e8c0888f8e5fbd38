import { createApp, h, onScopeDispose, ref } from 'vue'
import { loadCode } from '../../shell/load-code'
import { showComing } from '../../shell/overlays'
import { PAGE_ELEMENT_KEY, PAGE_KEY, usePage, usePageElement } from '../../shell/page'

const loadViewer = () => import('./ImagePreview.vue')

/**
 * The viewer for pages that only show pictures; it loads when it is first asked for.
 *
 *     const { previewImage } = useImagePreview()
 *     await previewImage(photos, photo)
 */
export function useImagePreview() {
  const page = usePage()
  const pageElement = usePageElement()
  let closeImagePreview = () => {}

  /** Settles when the user has closed the viewer; rejects when it cannot be loaded. */
  async function previewImage(urls: string[], current: string | number = 0): Promise<void> {
    const { default: ImagePreview } = await showComing(loadCode(loadViewer))
    closeImagePreview()
    const initialIndex = Math.max(0, typeof current === 'number' ? current : urls.indexOf(current))
    await new Promise<void>((closed) => {
      const visible = ref(true)
      const viewer = createApp(() =>
        h(ImagePreview, { visible: visible.value, images: urls, initialIndex, onClose: () => closeImagePreview() }),
      )
      if (page) viewer.provide(PAGE_KEY, page)
      if (pageElement) viewer.provide(PAGE_ELEMENT_KEY, pageElement)
      viewer.mount(document.createElement('div'))
      closeImagePreview = () => {
        closeImagePreview = () => {}
        visible.value = false
        // Once it has faded.
        setTimeout(() => viewer.unmount(), 300)
        closed()
      }
    })
  }

  onScopeDispose(() => closeImagePreview())
  return { previewImage, closeImagePreview: () => closeImagePreview() }
}
