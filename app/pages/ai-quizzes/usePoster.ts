import { onScopeDispose, reactive, ref, type Ref } from 'vue'
import { saveToAlbum } from '../../shell/media'
import { removeLocalFile } from '../../shell/files'
import { log } from '../../shell/log'
import { showLoading, showToast } from '../../shell/overlays'
import { drawPoster, type Poster } from './poster'

/** A picture of the quiz result, which the user can see on a sheet and save to the phone's album. */
export function usePoster(canvas: Readonly<Ref<HTMLCanvasElement | null>>, getContent: () => Poster) {
  const posterVisible = ref(false)
  /** URL of the latest picture. */
  const posterImage = ref('')

  async function createPictureFile(): Promise<string> {
    await drawPoster(canvas.value!, getContent())
    const picture = await new Promise<Blob | null>((done) => canvas.value!.toBlob(done, 'image/png'))
    if (!picture) throw new Error('canvasToTempFilePath:fail')
    return URL.createObjectURL(picture)
  }

  async function generatePoster() {
    const endLoading = showLoading('生成图片...')
    try {
      const file = await createPictureFile()
      removeLocalFile(posterImage.value)
      posterImage.value = file
      posterVisible.value = true
    } catch (error) {
      log('error', 'ai-quizzes', '生成分享图失败:', error)
      showToast({ title: '生成图片失败' })
    } finally {
      endLoading()
    }
  }

  async function savePosterToAlbum() {
    try {
      await saveToAlbum(posterImage.value)
      showToast({ title: '已保存到相册', icon: 'success' })
    } catch (error) {
      log('error', 'ai-quizzes', '保存图片失败:', error)
      showToast({ title: '保存失败，请重试或手动保存' })
    }
  }

  const closePoster = () => void (posterVisible.value = false)

  // Waits a minute before deleting the file, because the phone may still be saving it.
  onScopeDispose(() => setTimeout(removeLocalFile, 60_000, posterImage.value))

  return reactive({ posterVisible, posterImage, generatePoster, savePosterToAlbum, closePoster })
}
