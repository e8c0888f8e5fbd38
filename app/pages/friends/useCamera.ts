import { onScopeDispose, readonly, ref, watch, type Ref } from 'vue'
import { startScanner, type Scanner } from '../../shell/code-scanner'
import { log } from '../../shell/log'
import { onNetworkChange } from '../../shell/network'
import { showToast } from '../../shell/overlays'
import { usePage } from '../../shell/page'

/** ms for which a code that was just dealt with has to be out of view before it counts again. */
const FORGOTTEN = 2000

function reasonOf(errMsg: string): string {
  if (errMsg.includes('https')) return '用 https 打开本应用才能使用相机，您可以从相册选择二维码图片'
  if (errMsg.includes('no reader')) return '扫码功能没有加载成功，请检查网络'
  if (errMsg.includes('auth')) return '没有相机权限，请在系统设置中开启，或从相册选择二维码图片'
  return '相机无法使用，您可以从相册选择二维码图片'
}

/** The camera looks for codes while the page is in front, and waits while `handle` deals with one. */
export function useCamera(view: Readonly<Ref<HTMLVideoElement | null>>, handle: (text: string) => Promise<unknown>) {
  const page = usePage()
  const flashOn = ref(false)
  /** Why there is no camera, in words for the user. */
  const trouble = ref('')
  let scanner: Scanner | undefined
  /** Counts starts and stops: a start that the user has left meanwhile ends at once. */
  let newest = 0

  async function start(video: HTMLVideoElement) {
    stop()
    const mine = newest
    trouble.value = ''
    try {
      const started = await startScanner(video)
      if (mine !== newest) return started.end()
      scanner = started
      let last = { text: '', seen: 0 }
      while (mine === newest) {
        const text = await started.readNextCode()
        const isKnown = text === last.text && Date.now() - last.seen < FORGOTTEN
        if (mine === newest && !isKnown) await handle(text)
        last = { text, seen: Date.now() }
      }
    } catch (failure) {
      log('warn', 'friends', '扫码失败:', failure)
      if (mine === newest) trouble.value = reasonOf((failure as { errMsg?: string }).errMsg ?? '')
    }
  }
  function stop() {
    newest++
    scanner?.end()
    scanner = undefined
    if (flashOn.value) showToast({ title: '手电筒已关闭' })
    flashOn.value = false
  }
  watch([() => page?.isShown, view], ([isShown, video]) => (isShown && video ? void start(video) : stop()), {
    immediate: true,
    flush: 'post',
  })
  onScopeDispose(stop)
  onScopeDispose(onNetworkChange(() => void (trouble.value && page?.isShown && view.value && start(view.value))))

  async function toggleFlash() {
    const on = !flashOn.value
    if (!(await scanner?.setTorch(on))) return showToast({ title: '这部手机的手电筒无法在这里打开' })
    flashOn.value = on
    showToast({ title: on ? '手电筒已开启' : '手电筒已关闭' })
  }

  return { flashOn: readonly(flashOn), trouble: readonly(trouble), toggleFlash }
}
