import { computed, ref } from 'vue'
import { chooseImages } from '../../services/media-choice'
import { showToast } from '../../shell/overlays'
import { log } from '../../shell/log'
import { storage } from '../../shell/storage'

const DEFAULT_IMAGE = { name: '默认启动图', path: '/static/openimg/8.png' }
const MIN_SIZE = { width: 720, height: 1280 }

async function loadImageSize(path: string) {
  const picture = new Image()
  picture.src = path
  await picture.decode()
  return { width: picture.naturalWidth, height: picture.naturalHeight }
}

/**
 * The pictures that the user can select for the splash screen. Photos of the user are only available while the page is
 * open.
 */
export function useSplashImages() {
  const splashImages = ref([DEFAULT_IMAGE])
  const currentSplashIndex = ref(0)
  const selectedImage = computed(() => splashImages.value[currentSplashIndex.value] ?? DEFAULT_IMAGE)

  function loadSplashSettings() {
    const index = storage.get('splash_image_index')
    if (typeof index === 'number') currentSplashIndex.value = index
  }

  const selectSplash = (index: number) => void (currentSplashIndex.value = index)

  async function uploadCustomSplash() {
    let path: string
    try {
      ;[path] = await chooseImages()
    } catch (error) {
      // `chooseImages()` has already shown the error to the user.
      return log('warn', 'pages/splash-settings', error)
    }
    try {
      const { width, height } = await loadImageSize(path)
      if (width < MIN_SIZE.width || height < MIN_SIZE.height) return showToast({ title: '图片尺寸过小' })
    } catch {
      return showToast({ title: '图片加载失败' })
    }
    splashImages.value.push({ name: '自定义启动图', path })
    selectSplash(splashImages.value.length - 1)
    showToast({ title: '上传成功', icon: 'success' })
  }

  /** Saves the selected picture. Returns false if the phone's storage is full. */
  const saveSelectedSplash = () =>
    storage.trySet('splash_image_index', currentSplashIndex.value) &&
    storage.trySet('splash_image_path', selectedImage.value.path)

  return {
    splashImages,
    currentSplashIndex,
    currentSplashImage: computed(() => selectedImage.value.path),
    currentSplashName: computed(() => selectedImage.value.name),
    loadSplashSettings,
    selectSplash,
    uploadCustomSplash,
    saveSelectedSplash,
  }
}
