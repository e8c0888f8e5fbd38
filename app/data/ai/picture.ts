import { pictureAgents } from '../../settings'
import { PET_SPACE } from '../../services/endpoints/spaces'
import { fillPath } from '../../services/fill-path'
import { getErrorMessage } from '../../services/reply'
import { request } from '../../services/request'
import { uploadFile } from '../../services/upload'

/** How far the agent is with a picture. */
export interface CartoonTaskStatus {
  status: 'RUNNING' | 'SUCCESS' | 'FAIL'
  /** An address, or the JSON text of a list of them. */
  imageUrl?: string
  /** Why it failed, in words for the user. */
  errorMessage?: string
}

// ---- Calls --------------------------------------------------------------------------------------------------------

/** Hands a photo on the phone to the agent that draws cartoons. Answers the id of the task. */
export const startCartoon = (filePath: string) =>
  uploadFile<string | number>({
    filePath,
    url: fillPath(PET_SPACE.ASYNC_IMG2IMG, pictureAgents.cartoon),
    timeout: 30_000,
  })

/** Asked every few seconds: the user hears of no trouble. */
export const queryTaskStatus = (taskId: string | number) =>
  request<CartoonTaskStatus>({ url: fillPath(PET_SPACE.SEL_IMG_TASK, { taskId }), isQuiet: true })

/** Addresses of the stickers that the agent has made of a photo; it may take minutes. */
export async function generateStickers(filePath: string): Promise<string[]> {
  const url = fillPath(PET_SPACE.MEME_GENERATE, pictureAgents.stickers)
  const urls = await uploadFile<unknown>({ filePath, url, timeout: 300_000 })
  if (!Array.isArray(urls)) throw new Error('生成失败')
  return urls
}

// ---- What they say ------------------------------------------------------------------------------------------------

/** The picture of a finished task; empty when it has none. */
export function pictureIn({ imageUrl = '' }: CartoonTaskStatus): string {
  try {
    const [first] = JSON.parse(imageUrl) as string[]
    return typeof first === 'string' ? first : imageUrl
  } catch {
    return imageUrl
  }
}

/** Why a picture was not made, in words that help the user. */
export function hintOf(failure: unknown): string {
  const message = getErrorMessage(failure, '')
  if (/timeout|超时|50[234]/i.test(message)) return '请求超时，请稍后重试'
  if (message.includes('BACKGROUND_ABORT')) return '请求被中断，请重试'
  return message && !message.includes('undefined') ? message : '网络波动或服务开小差，请重试'
}

const MOST_IN_TOAST = 14
/** The same for a toast, where it has one line. */
export function shortened(hint: string): string {
  const characters = [...hint]
  return characters.length > MOST_IN_TOAST ? `${characters.slice(0, MOST_IN_TOAST).join('')}...` : hint
}

/** The place of a picture on its host, whatever name the host goes by. */
export const normalizeImagePath = (address = ''): string =>
  address
    .trim()
    .split('?')[0]
    .replace(/^https?:\/\/[^/]*/i, '')
    .replace(/^\/+/, '')

export function isSameCartoonImage(one?: string, other?: string): boolean {
  const path = normalizeImagePath(one)
  return !!path && path === normalizeImagePath(other)
}
