import { ref } from 'vue'
import { generateStickers } from '../../data/ai/picture'
import { showToast } from '../../shell/overlays'
import { CANCEL_QUESTION, useLongWork } from './useLongWork'
import type { Photo } from './usePhoto'
import type { Stage } from './useProgress'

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
  const work = useLongWork(PLAN)
  const { progress, isGenerating, isCurrent, generateErrorHint } = work
  /** Addresses of the finished ones. */
  const memes = ref<string[]>([])

  async function generateMemes() {
    if (isGenerating.value) return
    if (!photo.uploadedImage.value) return showToast({ title: '请先上传图片' })
    memes.value = []
    const mine = work.begin({})
    try {
      const urls = await generateStickers(photo.uploadedImage.value)
      if (isCurrent(mine)) await progress.completeProgress([70, 85, 95, 100], STEP)
      if (!isCurrent(mine)) return
      work.end()
      memes.value = urls
      work.tell('生成成功', 'success')
    } catch (failure) {
      if (isCurrent(mine)) work.fail(failure)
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
    giveUp: work.giveUp,
    cancelGeneration: () => work.giveUp(CANCEL_QUESTION),
    chooseImage,
  }
}
