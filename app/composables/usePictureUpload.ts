import { computed, ref, type Ref } from 'vue'
import { $staticUrl } from '../services/environment'
import { chooseImages, askForSource } from '../services/media-choice'
import { getErrorMessage } from '../services/reply'
import { getUploadedUrl, findFiles, uploadFileOnce } from '../services/uploaded-files'
import { showToast } from '../shell/overlays'
import { keepFile, releaseFile } from '../shell/files'
import { reasonOf } from './attempt'

/**
 * The picture of a record that is being filled in. What the user has chosen is seen at once and travels to the backend
 * meanwhile; `address` is where the backend keeps it. `PictureField` draws it. `path` leads to it on the phone; as part
 * of a draft it lets the picture outlive the page.
 */
export function usePictureUpload(address: Ref<string>, directory: string, path = ref('')) {
  const isSending = ref(false)
  const isMissing = () => !!path.value && !getUploadedUrl(path.value)
  let arrival = Promise.resolve()

  async function upload(picture: string) {
    isSending.value = true
    try {
      const url = await uploadFileOnce(picture, directory)
      // Another one may have been chosen since.
      if (path.value !== picture) return
      address.value = url
      showToast({ title: '上传成功', icon: 'success' })
    } catch (failure) {
      if (path.value === picture) showToast({ title: reasonOf(failure, '上传失败'), duration: 2000 })
    } finally {
      if (!path.value || path.value === picture) isSending.value = false
      if (path.value !== picture) releaseFile(picture)
    }
  }
  const send = () => (arrival = upload(path.value))

  async function choose() {
    const source = await askForSource()
    if (!source) return
    try {
      const [chosen] = await chooseImages({ sourceType: [source] })
      const next = await keepFile(chosen)
      if (!isSending.value) releaseFile(path.value)
      path.value = next
    } catch (failure) {
      return showToast({ title: getErrorMessage(failure, '选择图片失败'), duration: 2000 })
    }
    void send()
  }

  /** Takes up what an earlier run of the app has left behind. */
  async function resume() {
    const pathNow = await findFiles([path.value])
    path.value = pathNow(path.value)
    if (isMissing()) await upload(path.value)
  }
  if (path.value) arrival = resume()

  /** Before the record is saved: true when no picture is left behind. One that failed is sent once more. */
  async function arrive(): Promise<boolean> {
    await arrival
    if (isMissing()) await send()
    if (path.value) address.value = getUploadedUrl(path.value) || address.value
    return !isMissing()
  }

  return {
    shown: computed(() => path.value || $staticUrl(address.value)),
    isUnsent: computed(isMissing),
    isSending,
    choose,
    send,
    arrive,
  }
}

/** For whoever has saved a new pet without the photo that they had chosen. */
export const PICTURE_MISSING = '\n照片没有传上去，请在"编辑"里再添加一次。'
export type PictureUpload = ReturnType<typeof usePictureUpload>
