import { createApp, h, onScopeDispose, ref } from 'vue'
import { loadCode } from '../../shell/load-code'
import { withLoadingToast } from '../../shell/overlays'
import { PAGE_ELEMENT_KEY, PAGE_KEY, usePage, usePageElement } from '../../shell/page'

const loadPictureViewer = () => import('./ImagePreview.vue')

/**
 * Returns functions that open and close a full-screen picture viewer. The code of the viewer is loaded when it is first
 * opened.
 *
 *     const { previewImage } = useImagePreview()
 *     await previewImage(photos, photo)
 */
export function useImagePreview() {
  const page = usePage()
  const pageElement = usePageElement()
  let closeImagePreview = () => {}

  /**
   * Opens the viewer at the picture `current`, which is one of the URLs or an index. Resolves when the viewer is
   * closed, and rejects if its code can't be loaded.
   */
  async function previewImage(urls: string[], current: string | number = 0): Promise<void> {
    const { default: ImagePreview } = await withLoadingToast(loadCode(loadPictureViewer))
    closeImagePreview()
    const initialIndex = Math.max(0, typeof current === 'number' ? current : urls.indexOf(current))
    await new Promise<void>((resolve) => {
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
        // Waits until the viewer has faded out.
        setTimeout(() => viewer.unmount(), 300)
        resolve()
      }
    })
  }

  onScopeDispose(() => closeImagePreview())
  return { previewImage, closeImagePreview: () => closeImagePreview() }
}
