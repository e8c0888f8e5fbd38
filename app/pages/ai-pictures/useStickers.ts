import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { generateStickers, hintOf, shortened } from '../../data/ai/picture'
import { showToast, useAsk, type Question } from '../../shell/overlays'
import { usePage } from '../../shell/page'
import type { Photo } from './usePhoto'
import { useProgress, type Stage } from './useProgress'

const STEP = 200

const PLAN = {
  seconds: 240,
  most: 90,
  stages: [
    [0, 'AI 正在分析图片...'],
    [15, '识别宠物特征中...'],
    [30, '生成表情包创意...'],
    [50, '添加幽默文字...'],
    [70, '优化画面效果...'],
    [85, '最后润色中...'],
    [95, '即将完成...'],
    [100, '生成完成！'],
  ] as readonly Stage[],
}

/** Stickers of one photo. The agent answers with all of them at once, after minutes, and only to a page that waits. */
export function useStickers(photo: Photo) {
  const page = usePage()!
  const ask = useAsk()
  const progress = useProgress(PLAN)

  /** The try that the page waits for: what comes of any other changes nothing. */
  const current = shallowRef<symbol | null>(null)
  const isGenerating = computed(() => !!current.value)
  /** Addresses of the finished ones. */
  const memes = ref<string[]>([])
  const generateErrorHint = ref('')

  function abandon() {
    current.value = null
    progress.stopProgress()
  }
  onScopeDispose(abandon)

  const tell = (title: string, icon?: 'success') => void (page.shown && showToast({ title, icon, duration: 2000 }))

  function forgetResult() {
    memes.value = []
    generateErrorHint.value = ''
  }

  async function generateMemes() {
    if (isGenerating.value) return
    if (!photo.uploadedImage.value) return showToast({ title: '请先上传图片' })
    forgetResult()
    const mine = (current.value = Symbol())
    progress.startProgress()
    try {
      const urls = await generateStickers(photo.uploadedImage.value)
      if (current.value === mine) await progress.completeProgress([70, 85, 95, 100], STEP)
      if (current.value !== mine) return
      memes.value = urls
      tell('生成成功', 'success')
    } catch (failure) {
      if (current.value !== mine) return
      generateErrorHint.value = hintOf(failure)
      tell(shortened(generateErrorHint.value))
    }
    abandon()
  }

  /** True when nothing is under way any more. */
  async function giveUp(question: Question): Promise<boolean> {
    const mine = current.value
    if (!(await ask({ icon: 'ri:error-warning-line', cancelText: '取消', ...question }))) return false
    // It may have come to its end meanwhile.
    if (current.value === mine) abandon()
    return true
  }
  const cancelGeneration = () =>
    giveUp({ title: '确认取消', content: '确定要取消当前生成任务吗？', confirmText: '取消生成' })

  const chooseImage = async () => void ((await photo.chooseImage()) && forgetResult())

  return { progress, isGenerating, memes, generateErrorHint, generateMemes, giveUp, cancelGeneration, chooseImage }
}
