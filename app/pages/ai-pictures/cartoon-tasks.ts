import { startCartoonTask } from '../../data/ai/picture'
import { onSessionEnd } from '../../services/session'
import { storage } from '../../shell/storage'
import { getElapsedProgressInfo, type Stage } from './useProgress'

type Id = string | number

/** Duration and stages of drawing a cartoon. */
export const CARTOON_PLAN = {
  seconds: 180,
  maxPercent: 99,
  stages: [
    [0, 'AI 正在分析图片...'],
    [15, '识别宠物特征中...'],
    [30, '生成卡通轮廓...'],
    [50, '添加色彩和细节...'],
    [70, '优化画面效果...'],
    [85, '最后润色中...'],
    [95, '即将完成...'],
  ] as readonly Stage[],
}

/** The pet or the space for which a cartoon is drawn. */
export interface CartoonSubject {
  petId?: Id
  petName?: string
  spaceId?: Id
}

/**
 * Record of a task in the phone's storage, so that the page can continue to wait for the cartoon after the app was
 * closed.
 */
interface TaskRecord extends CartoonSubject {
  taskId: Id
  /** Start of the task, in milliseconds since the epoch. */
  createTime: number
  status: 'RUNNING'
  progress: number
  remainingTime: number
  /** Missing in records of earlier versions. */
  userId?: Id
  /** URL of the finished cartoon. */
  imageUrl?: string
}

/** Where the phone stores the running task of a pet, or that of the spaces. */
export interface TaskStorage {
  /** Storage keys. The first one is used for new tasks, the others may contain tasks of earlier versions. */
  keys: [string, ...string[]]
  petId?: string
}

const PET_KEY = 'pet_img2img_current_task'
/**
 * Returns the storage keys for the task of a pet. Each pet has its own key. In earlier versions all pets shared one.
 */
export const getPetTaskStorage = (petId: string): TaskStorage => ({
  keys: petId ? [`${PET_KEY}_${petId}`, PET_KEY] : [PET_KEY],
  petId,
})
/** All spaces share one task, because the user may still select another space for the finished cartoon. */
export const SPACE_TASK_STORAGE: TaskStorage = { keys: ['space_img2img_current_task'] }

const isSameIdOrMissing = (firstId: Id | undefined, secondId: Id | undefined) =>
  !firstId || !secondId || String(firstId) === String(secondId)

/** Reads a task from the storage. Ignores it if it belongs to another user or another pet. */
function readTaskRecord(key: string, { petId }: TaskStorage): TaskRecord | undefined {
  const record = storage.get<TaskRecord>(key)
  const isOwnTask =
    record && isSameIdOrMissing(record.userId, storage.get<Id>('user_id')) && isSameIdOrMissing(record.petId, petId)
  return isOwnTask && record.taskId && record.status === 'RUNNING' ? record : undefined
}

export function getCurrentTaskCache(taskStorage: TaskStorage): TaskRecord | undefined {
  return taskStorage.keys.map((key) => readTaskRecord(key, taskStorage)).find(Boolean)
}

export function saveTaskToCache(
  taskStorage: TaskStorage,
  task: Omit<TaskRecord, 'status' | 'progress' | 'remainingTime'>,
) {
  const userId = storage.get<Id>('user_id')
  const progress = getElapsedProgressInfo(CARTOON_PLAN, task.createTime)
  storage.trySet(taskStorage.keys[0], { ...task, ...progress, status: 'RUNNING', userId } satisfies TaskRecord)
}

/** A photo that is being uploaded. The upload continues if the user leaves the page. */
export interface Upload {
  createTime: number
  taskId: Promise<Id>
}
const uploads = new Map<string, Upload>()
onSessionEnd(() => uploads.clear())

/** Returns the upload of a photo that is still running, or that has failed after the user had left the page. */
export const findUpload = (taskStorage: TaskStorage): Upload | undefined => uploads.get(taskStorage.keys[0])

export function startUpload(taskStorage: TaskStorage, photo: string, subject: CartoonSubject): Upload {
  const [key] = taskStorage.keys
  const createTime = Date.now()
  const upload = { createTime, taskId: startCartoonTask(photo) }
  uploads.set(key, upload)
  const saveTask = (taskId: Id) => {
    // Stores nothing if the user has cancelled the task or started another one.
    if (uploads.get(key) !== upload) return
    uploads.delete(key)
    saveTaskToCache(taskStorage, { ...subject, taskId, createTime })
  }
  upload.taskId.then(saveTask, () => {})
  return upload
}

/**
 * Removes a task, so that later replies for it are ignored. The AI can't be stopped and finishes the picture anyway.
 */
export function clearCurrentTaskCache(taskStorage: TaskStorage): void {
  uploads.delete(taskStorage.keys[0])
  for (const key of taskStorage.keys) if (readTaskRecord(key, taskStorage)) storage.remove(key)
}
