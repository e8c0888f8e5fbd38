import { startCartoonTask } from '../../data/ai/picture'
import { onSessionEnd } from '../../services/session'
import { storage } from '../../shell/storage'
import { getElapsedProgressInfo, type Stage } from './useProgress'

type Id = string | number

/** How long a cartoon takes, and what the agent does meanwhile. */
export const CARTOON_PLAN = {
  seconds: 180,
  most: 99,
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

/** For whom a cartoon is drawn. */
export interface Subject {
  petId?: Id
  petName?: string
  spaceId?: Id
}

/** What the phone notes of a task, so that a page can take it up again whatever became of the app meanwhile. */
interface TaskRecord extends Subject {
  taskId: Id
  /** When the user began it; milliseconds since the epoch. */
  createTime: number
  status: 'RUNNING'
  progress: number
  remainingTime: number
  /** Records of earlier versions name nobody. */
  userId?: Id
  /** The finished picture, once it is known. */
  imageUrl?: string
}

/** Where the task of a page is noted. */
export interface TaskPlace {
  /** The first is written, all are read. */
  keys: [string, ...string[]]
  petId?: string
}

const PET_KEY = 'pet_img2img_current_task'
/** Each pet has a record of its own; earlier versions shared one. */
export const petTaskPlace = (petId: string): TaskPlace => ({
  keys: petId ? [`${PET_KEY}_${petId}`, PET_KEY] : [PET_KEY],
  petId,
})
/** One task for all spaces: its picture goes to whichever the user chooses. */
export const SPACE_TASK: TaskPlace = { keys: ['space_img2img_current_task'] }

const isSame = (one: Id | undefined, other: Id | undefined) => !one || !other || String(one) === String(other)

/** A record only if it is this user's and this pet's. */
function recordAt(key: string, { petId }: TaskPlace): TaskRecord | undefined {
  const record = storage.get<TaskRecord>(key)
  const isOurs = record && isSame(record.userId, storage.get<Id>('user_id')) && isSame(record.petId, petId)
  return isOurs && record.taskId && record.status === 'RUNNING' ? record : undefined
}

export function getCurrentTaskCache(place: TaskPlace): TaskRecord | undefined {
  return place.keys.map((key) => recordAt(key, place)).find(Boolean)
}

export function saveTaskToCache(place: TaskPlace, task: Omit<TaskRecord, 'status' | 'progress' | 'remainingTime'>) {
  const userId = storage.get<Id>('user_id')
  const progress = getElapsedProgressInfo(CARTOON_PLAN, task.createTime)
  storage.trySet(place.keys[0], { ...task, ...progress, status: 'RUNNING', userId } satisfies TaskRecord)
}

/** A photo on its way to the agent. It goes on when its page is left. */
export interface Upload {
  createTime: number
  taskId: Promise<Id>
}
const uploads = new Map<string, Upload>()
onSessionEnd(() => uploads.clear())

/** The one under way, or one that failed while nobody was looking. */
export const uploadFor = ({ keys: [key] }: TaskPlace): Upload | undefined => uploads.get(key)

export function beginUpload(place: TaskPlace, photo: string, subject: Subject): Upload {
  const [key] = place.keys
  const createTime = Date.now()
  const upload = { createTime, taskId: startCartoonTask(photo) }
  uploads.set(key, upload)
  const note = (taskId: Id) => {
    // The user may have given it up, or begun another one.
    if (uploads.get(key) !== upload) return
    uploads.delete(key)
    saveTaskToCache(place, { ...subject, taskId, createTime })
  }
  upload.taskId.then(note, () => {})
  return upload
}

/** Nothing that still comes of the task does anything. The agent itself cannot be stopped. */
export function clearCurrentTaskCache(place: TaskPlace): void {
  uploads.delete(place.keys[0])
  for (const key of place.keys) if (recordAt(key, place)) storage.remove(key)
}
