import { ref } from 'vue'
import { generateStickers } from '../../data/ai/picture'
import { showToast } from '../../shell/overlays'
import { CANCEL_QUESTION, usePictureGeneration } from './usePictureGeneration'
import type { Photo } from './useChosenPhoto'
import type { Stage } from './useProgress'

const STEP_MS = 200

const PLAN = {
  seconds: 240,
  maxPercent: 90,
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

/**
 * Lets the AI make stickers from a photo. The backend sends them all in one reply after some minutes. They are lost if
 * the user leaves the page earlier.
 */
export function useStickerGeneration(photo: Photo) {
  const generation = usePictureGeneration(PLAN)
  const { progress, isGenerating, isCurrentRun, generateErrorHint } = generation
  /** URLs of the finished stickers. */
  const memes = ref<string[]>([])

  async function generateMemes() {
    if (isGenerating.value) return
    if (!photo.uploadedImage.value) return showToast({ title: '请先上传图片' })
    memes.value = []
    const run = generation.startPictureRun({})
    try {
      const urls = await generateStickers(photo.uploadedImage.value)
      if (isCurrentRun(run)) await progress.completeProgress([70, 85, 95, 100], STEP_MS)
      if (!isCurrentRun(run)) return
      generation.endPictureRun()
      memes.value = urls
      generation.showToastIfVisible('生成成功', 'success')
    } catch (error) {
      if (isCurrentRun(run)) generation.showFailure(error)
    }
  }

  async function chooseImage() {
    if (!(await photo.chooseImage())) return
    memes.value = []
    generateErrorHint.value = ''
  }

  return {
    progress,
    isGenerating,
    memes,
    generateErrorHint,
    generateMemes,
    askToCancel: generation.askToCancel,
    cancelGeneration: () => generation.askToCancel(CANCEL_QUESTION),
    chooseImage,
  }
}
