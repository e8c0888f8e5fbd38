import { ref } from 'vue'
import { useIntervalWhileShown } from '../../composables/useAutoRefresh'
import { getTaskPictureUrl, queryTaskStatus, type CartoonTaskStatus } from '../../data/ai/picture'
import { isGoneError, hasSucceeded } from '../../services/reply'
import { isConnected } from '../../shell/network'
import { showToast } from '../../shell/overlays'
import { onShow, usePage } from '../../shell/page'
import {
  startUpload,
  CARTOON_PLAN,
  clearCurrentTaskCache,
  getCurrentTaskCache,
  saveTaskToCache,
  findUpload,
  type CartoonSubject,
  type TaskStorage,
  type Upload,
} from './cartoon-tasks'
import { CANCEL_QUESTION, usePictureGeneration } from './usePictureGeneration'
import type { Photo } from './useChosenPhoto'

const QUERY_INTERVAL_MS = 2000
const MAX_QUERIES = 180
const DAY = 86_400_000

/** The task for which the page is waiting. */
interface RunningTask {
  /** Missing while the photo is being uploaded. */
  id?: string | number
  createTime: number
  queryCount: number
  isQuerying: boolean
}

interface CartoonTaskOptions {
  taskStorage: TaskStorage
  photo: Photo
  getCartoonSubject: () => CartoonSubject
  /** Returns why no cartoon can be drawn yet, or "". */
  getCartoonErrorMessage: () => string
  /** Called when the user starts a new drawing. */
  onDrawingStart: () => void
}

/**
 * Uploads a photo and waits until the AI has drawn a cartoon from it. That takes minutes, so the user can leave the
 * page or close the app, and the next visit continues to wait.
 */
export function useCartoonTask({
  taskStorage,
  photo,
  getCartoonSubject,
  getCartoonErrorMessage,
  onDrawingStart,
}: CartoonTaskOptions) {
  const page = usePage()!
  const generation = usePictureGeneration<RunningTask>(CARTOON_PLAN)
  const { isGenerating, generateErrorHint, isCurrentRun, showToastIfVisible, showFailure } = generation
  /** URL of the finished cartoon, as the backend has sent it. */
  const generatedImageUrl = ref('')

  const waitForTask = ({ id, createTime }: Pick<RunningTask, 'id' | 'createTime'>) =>
    generation.startPictureRun({ id, createTime, queryCount: 0, isQuerying: false }, createTime)

  async function waitForUpload({ createTime, taskId }: Upload) {
    const task = waitForTask({ createTime })
    try {
      task.id = await taskId
    } catch (error) {
      if (!isCurrentRun(task)) return
      clearCurrentTaskCache(taskStorage)
      showFailure(error)
    }
  }

  function generateCartoon() {
    if (isGenerating.value) return
    if (!photo.uploadedImage.value) {
      // Whether the photo is missing because it was chosen at an earlier visit, whose drawing has failed.
      const isLost = !!generateErrorHint.value
      generateErrorHint.value = ''
      return showToast({ title: isLost ? '原来的照片已经不在了，请重新选择' : '请先上传图片' })
    }
    const errorMessage = getCartoonErrorMessage()
    if (errorMessage) return showToast({ title: errorMessage })
    clearCurrentTaskCache(taskStorage)
    generatedImageUrl.value = ''
    onDrawingStart()
    void waitForUpload(startUpload(taskStorage, photo.uploadedImage.value, getCartoonSubject()))
  }

  function handleTaskSuccess(status: CartoonTaskStatus, { id, createTime }: RunningTask, shouldNotify: boolean) {
    const imageUrl = getTaskPictureUrl(status)
    if (!imageUrl) {
      clearCurrentTaskCache(taskStorage)
      return showFailure({ message: '没有收到画好的图片，请重试' })
    }
    generation.endPictureRun()
    generatedImageUrl.value = imageUrl
    saveTaskToCache(taskStorage, { ...getCartoonSubject(), taskId: id!, createTime, imageUrl })
    if (shouldNotify) showToastIfVisible('生成成功', 'success')
  }

  /** Asks the backend for the task's status, unless the previous request is still running. */
  async function pollTaskStatus(shouldNotify = true) {
    const task = generation.currentRun.value
    if (!task?.id || task.isQuerying) return
    task.isQuerying = true
    const reply = await queryTaskStatus(task.id).catch((error: unknown) => error as Error)
    task.isQuerying = false
    if (!isCurrentRun(task) || !page.isShown) return

    const status = !(reply instanceof Error) && hasSucceeded(reply) ? reply.data : undefined
    if (status?.status === 'SUCCESS') return handleTaskSuccess(status, task, shouldNotify)
    if (status?.status === 'FAIL' || isGoneError(reply)) {
      clearCurrentTaskCache(taskStorage)
      return showFailure({
        message: status ? status.errorMessage || '任务执行失败' : '这次的图片已经找不到了，请重新生成',
      })
    }
    // Without a network, the request hasn't reached the backend and doesn't count.
    if (isConnected()) task.queryCount++
    // The stored task is not removed, because the cartoon may still be finished before the next visit.
    if (task.queryCount >= MAX_QUERIES) showFailure({ message: '任务超时，请稍后重试' })
  }
  useIntervalWhileShown(QUERY_INTERVAL_MS, () => void pollTaskStatus())

  function restoreTaskFromCache() {
    if (isGenerating.value) return void pollTaskStatus()
    if (generatedImageUrl.value) return
    const upload = findUpload(taskStorage)
    if (upload) return void waitForUpload(upload)
    const record = getCurrentTaskCache(taskStorage)
    if (!record) return
    // After a day, the status is requested again, because the backend deletes cartoons that nobody has saved.
    if (record.imageUrl && record.createTime > Date.now() - DAY) return void (generatedImageUrl.value = record.imageUrl)
    waitForTask({ id: record.taskId, createTime: record.createTime || Date.now() })
    void pollTaskStatus(false)
  }
  onShow(restoreTaskFromCache)

  async function cancelGeneration() {
    if (!(await generation.askToCancel(CANCEL_QUESTION))) return
    clearCurrentTaskCache(taskStorage)
    showToast({ title: '已取消生成' })
  }

  /** Removes the cartoon and its task, because the user has chosen another photo or has saved the cartoon. */
  function clearResult() {
    clearCurrentTaskCache(taskStorage)
    generatedImageUrl.value = ''
    generateErrorHint.value = ''
  }
  const chooseImage = async () => void ((await photo.chooseImage()) && clearResult())

  return {
    photo,
    progress: generation.progress,
    isGenerating,
    generatedImageUrl,
    generateErrorHint,
    generateCartoon,
    cancelGeneration,
    chooseImage,
    clearResult,
  }
}
export type CartoonTask = ReturnType<typeof useCartoonTask>
