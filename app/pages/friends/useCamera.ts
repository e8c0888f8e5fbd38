import { onScopeDispose, readonly, ref, watch, type Ref } from 'vue'
import { startScanner, type Scanner } from '../../shell/code-scanner'
import { log } from '../../shell/log'
import { onNetworkChange } from '../../shell/network'
import { showToast } from '../../shell/overlays'
import { usePage } from '../../shell/page'

/**
 * A code that stays in view is handled only once. It is handled again after it has been out of view for this many
 * milliseconds.
 */
const REPEAT_DELAY_MS = 2000

function describeCameraError(errMsg: string): string {
  if (errMsg.includes('https')) return '用 https 打开本应用才能使用相机，您可以从相册选择二维码图片'
  if (errMsg.includes('no reader')) return '扫码功能没有加载成功，请检查网络'
  if (errMsg.includes('auth')) return '没有相机权限，请在系统设置中开启，或从相册选择二维码图片'
  return '相机无法使用，您可以从相册选择二维码图片'
}

/** Searches the camera image for codes while the page is visible. Pauses while `handleScannedCode` is handling one. */
export function useCamera(
  video: Readonly<Ref<HTMLVideoElement | null>>,
  handleScannedCode: (text: string) => Promise<unknown>,
) {
  const page = usePage()
  const flashOn = ref(false)
  /** Why the camera can't be used, as a text for the user, or "". */
  const errorMessage = ref('')
  let scanner: Scanner | undefined
  /**
   * Number of the latest start or stop of the camera. If it changes while the camera is starting, the user has left the
   * page and the camera is turned off again.
   */
  let latestStart = 0

  async function startCamera(video: HTMLVideoElement) {
    stopCamera()
    const startNumber = latestStart
    errorMessage.value = ''
    try {
      const newScanner = await startScanner(video)
      if (startNumber !== latestStart) return newScanner.stopCamera()
      scanner = newScanner
      let lastCode = { text: '', seen: 0 }
      while (startNumber === latestStart) {
        const text = await newScanner.readNextCode()
        const isKnown = text === lastCode.text && Date.now() - lastCode.seen < REPEAT_DELAY_MS
        if (startNumber === latestStart && !isKnown) await handleScannedCode(text)
        lastCode = { text, seen: Date.now() }
      }
    } catch (error) {
      log('warn', 'friends', '扫码失败:', error)
      if (startNumber === latestStart)
        errorMessage.value = describeCameraError((error as { errMsg?: string }).errMsg ?? '')
    }
  }
  function stopCamera() {
    latestStart++
    scanner?.stopCamera()
    scanner = undefined
    if (flashOn.value) showToast({ title: '手电筒已关闭' })
    flashOn.value = false
  }
  watch(
    [() => page?.isShown, video],
    ([isShown, video]) => (isShown && video ? void startCamera(video) : stopCamera()),
    {
      immediate: true,
      flush: 'post',
    },
  )
  onScopeDispose(stopCamera)
  onScopeDispose(
    onNetworkChange(() => void (errorMessage.value && page?.isShown && video.value && startCamera(video.value))),
  )

  async function toggleFlash() {
    const on = !flashOn.value
    if (!(await scanner?.setTorch(on))) return showToast({ title: '这部手机的手电筒无法在这里打开' })
    flashOn.value = on
    showToast({ title: on ? '手电筒已开启' : '手电筒已关闭' })
  }

  return { flashOn: readonly(flashOn), errorMessage: readonly(errorMessage), toggleFlash }
}
