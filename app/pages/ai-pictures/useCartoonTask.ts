import { ref } from 'vue'
import { useIntervalWhileShown } from '../../composables/useAutoRefresh'
import { getTaskPictureUrl, queryTaskStatus, type CartoonTaskStatus } from '../../data/ai/picture'
import { isGoneError, hasSucceeded } from '../../services/reply'
import { isConnected } from '../../shell/network'
import { showToast } from '../../shell/overlays'
import { onShow, usePage } from '../../shell/page'
import {
  beginUpload,
  CARTOON_PLAN,
  clearCurrentTaskCache,
  getCurrentTaskCache,
  saveTaskToCache,
  uploadFor,
  type Subject,
  type TaskPlace,
  type Upload,
} from './cartoon-tasks'
import { CANCEL_QUESTION, useLongWork } from './useLongWork'
import type { Photo } from './usePhoto'

const BETWEEN_QUERIES = 2000
const MOST_QUERIES = 180
const DAY = 86_400_000

/** What the page is waiting for. */
interface Task {
  /** None while the photo is on its way. */
  id?: string | number
  createTime: number
  queries: number
  isAsking: boolean
}

interface CartoonNeeds {
  place: TaskPlace
  photo: Photo
  subject: () => Subject
  /** Why nothing can be drawn yet; empty when it can. */
  obstacle: () => string
  /** The user has begun a drawing. */
  begun: () => void
}

/**
 * A cartoon on its way from the photo to the page. The agent takes minutes, so the user may leave, or end the app: the
 * next visit takes the task up where it is.
 */
export function useCartoonTask({ place, photo, subject, obstacle, begun }: CartoonNeeds) {
  const page = usePage()!
  const work = useLongWork<Task>(CARTOON_PLAN)
  const { isGenerating, generateErrorHint, isCurrent, tell, fail } = work
  /** As the agent names it. */
  const generatedImageUrl = ref('')

  const follow = ({ id, createTime }: Pick<Task, 'id' | 'createTime'>) =>
    work.begin({ id, createTime, queries: 0, isAsking: false }, createTime)

  async function followUpload({ createTime, taskId }: Upload) {
    const mine = follow({ createTime })
    try {
      mine.id = await taskId
    } catch (failure) {
      if (!isCurrent(mine)) return
      clearCurrentTaskCache(place)
      fail(failure)
    }
  }

  function generateCartoon() {
    if (isGenerating.value) return
    if (!photo.uploadedImage.value) {
      // The picture of an earlier visit may have failed, and its photo be gone.
      const isLost = !!generateErrorHint.value
      generateErrorHint.value = ''
      return showToast({ title: isLost ? '原来的照片已经不在了，请重新选择' : '请先上传图片' })
    }
    const trouble = obstacle()
    if (trouble) return showToast({ title: trouble })
    clearCurrentTaskCache(place)
    generatedImageUrl.value = ''
    begun()
    void followUpload(beginUpload(place, photo.uploadedImage.value, subject()))
  }

  function handleTaskSuccess(status: CartoonTaskStatus, { id, createTime }: Task, isNews: boolean) {
    const imageUrl = getTaskPictureUrl(status)
    if (!imageUrl) {
      clearCurrentTaskCache(place)
      return fail({ message: '没有收到画好的图片，请重试' })
    }
    work.end()
    generatedImageUrl.value = imageUrl
    saveTaskToCache(place, { ...subject(), taskId: id!, createTime, imageUrl })
    if (isNews) tell('生成成功', 'success')
  }

  /** Asks how far the agent is; never while an answer is still to come. */
  async function pollTaskStatus(isNews = true) {
    const mine = work.current.value
    if (!mine?.id || mine.isAsking) return
    mine.isAsking = true
    const reply = await queryTaskStatus(mine.id).catch((failure: unknown) => failure as Error)
    mine.isAsking = false
    if (!isCurrent(mine) || !page.isShown) return

    const status = !(reply instanceof Error) && hasSucceeded(reply) ? reply.data : undefined
    if (status?.status === 'SUCCESS') return handleTaskSuccess(status, mine, isNews)
    if (status?.status === 'FAIL' || isGoneError(reply)) {
      clearCurrentTaskCache(place)
      return fail({ message: status ? status.errorMessage || '任务执行失败' : '这次的图片已经找不到了，请重新生成' })
    }
    // Without a network nobody has been asked.
    if (isConnected()) mine.queries++
    // Its record stays: a later visit may still find the picture.
    if (mine.queries >= MOST_QUERIES) fail({ message: '任务超时，请稍后重试' })
  }
  useIntervalWhileShown(BETWEEN_QUERIES, () => void pollTaskStatus())

  function restoreTaskFromCache() {
    if (isGenerating.value) return void pollTaskStatus()
    if (generatedImageUrl.value) return
    const upload = uploadFor(place)
    if (upload) return void followUpload(upload)
    const record = getCurrentTaskCache(place)
    if (!record) return
    // The agent keeps no picture for days that nobody has taken.
    if (record.imageUrl && record.createTime > Date.now() - DAY) return void (generatedImageUrl.value = record.imageUrl)
    follow({ id: record.taskId, createTime: record.createTime || Date.now() })
    void pollTaskStatus(false)
  }
  onShow(restoreTaskFromCache)

  async function cancelGeneration() {
    if (!(await work.giveUp(CANCEL_QUESTION))) return
    clearCurrentTaskCache(place)
    showToast({ title: '已取消生成' })
  }

  /** With another photo, or once it is saved, the picture is over and done with. */
  function forgetResult() {
    clearCurrentTaskCache(place)
    generatedImageUrl.value = ''
    generateErrorHint.value = ''
  }
  const chooseImage = async () => void ((await photo.chooseImage()) && forgetResult())

  return {
    photo,
    progress: work.progress,
    isGenerating,
    generatedImageUrl,
    generateErrorHint,
    generateCartoon,
    cancelGeneration,
    chooseImage,
    forgetResult,
  }
}
export type CartoonTask = ReturnType<typeof useCartoonTask>
