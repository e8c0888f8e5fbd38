import { pictureAgents } from '../../settings'
import { PET_SPACE } from '../../services/endpoints/spaces'
import { fillPath } from '../../services/fill-path'
import { getErrorMessage } from '../../services/reply'
import { request } from '../../services/request'
import { uploadFile } from '../../services/upload'
import { splitCharacters } from '../general/characters'

/** Status of a task in which the AI draws a cartoon picture. */
export interface CartoonTaskStatus {
  status: 'RUNNING' | 'SUCCESS' | 'FAIL'
  /** URL of the picture, or the JSON text of a list of URLs. */
  imageUrl?: string
  /** Error message for the user. */
  errorMessage?: string
}

// ---- Requests -----------------------------------------------------------------------------------------------------

/** Uploads a photo, from which the AI draws a cartoon picture. Resolves to the id of the task. */
export const startCartoonTask = (photoPath: string) =>
  uploadFile<string | number>({
    filePath: photoPath,
    url: fillPath(PET_SPACE.ASYNC_IMG2IMG, pictureAgents.cartoon),
    timeout: 30_000,
  })

/** Loads the status of a cartoon task. Shows no error toasts, because this request is repeated every few seconds. */
export const queryTaskStatus = (cartoonTaskId: string | number) =>
  request<CartoonTaskStatus>({ url: fillPath(PET_SPACE.SEL_IMG_TASK, { taskId: cartoonTaskId }), isQuiet: true })

/** Lets the AI make stickers from a photo. Resolves to their URLs, which can take several minutes. */
export async function generateStickers(photoPath: string): Promise<string[]> {
  const url = fillPath(PET_SPACE.MEME_GENERATE, pictureAgents.stickers)
  const urls = await uploadFile<unknown>({ filePath: photoPath, url, timeout: 300_000 })
  if (!Array.isArray(urls)) throw new Error('生成失败')
  return urls
}

// ---- Results ------------------------------------------------------------------------------------------------------

/** Returns the URL of the picture that the AI has drawn for a finished task. Empty if there is none. */
export function getTaskPictureUrl({ imageUrl = '' }: CartoonTaskStatus): string {
  try {
    const [first] = JSON.parse(imageUrl) as string[]
    return typeof first === 'string' ? first : imageUrl
  } catch {
    return imageUrl
  }
}

/** Returns an error message for the user if the AI couldn't make a picture. */
export function formatPictureError(error: unknown): string {
  const message = getErrorMessage(error, '')
  if (/timeout|超时|50[234]/i.test(message)) return '请求超时，请稍后重试'
  if (message.includes('BACKGROUND_ABORT')) return '请求被中断，请重试'
  return message && !message.includes('undefined') ? message : '网络波动或服务开小差，请重试'
}

const MAX_TOAST_CHARACTERS = 14
/** Shortens an error message so that it fits into one line of a toast. */
export function shortenForToast(message: string): string {
  const characters = splitCharacters(message)
  return characters.length > MAX_TOAST_CHARACTERS ? `${characters.slice(0, MAX_TOAST_CHARACTERS).join('')}...` : message
}

/**
 * Returns only the path of a picture's URL, so that two URLs can be compared. The host is left out, because the same
 * host can have several names.
 */
export const normalizeImagePath = (urlOrPath = ''): string =>
  urlOrPath
    .trim()
    .split('?')[0]
    .replace(/^https?:\/\/[^/]*/i, '')
    .replace(/^\/+/, '')

export function isSameCartoonImage(firstUrl?: string, secondUrl?: string): boolean {
  const path = normalizeImagePath(firstUrl)
  return !!path && path === normalizeImagePath(secondUrl)
}
