import { reactive } from 'vue'
import { addPhoto } from '../../data/pets/album'
import { messageOf, succeeded } from '../../services/reply'
import { currentSession, onSessionEnd } from '../../services/session'
import { uploadFile } from '../../services/upload'
import { keepFile, releaseFile } from '../../shell/files'
import { log } from '../../shell/log'
import { storage } from '../../shell/storage'

/** A chosen photo on its way to an album. */
export interface PhotoUpload {
  /** On the phone. */
  path: string
  petId: number
  /** Nothing is sent without one. */
  albumId?: number
  /** Where the backend keeps the file, as soon as it has it. */
  photoUrl?: string
  /** The photo that it has become. */
  photoId?: number
  state: 'waiting' | 'failed' | 'done'
}

/**
 * Photos that go to the backend one after the other, also when their page has been left. Those that did not arrive stay
 * on the phone, past the end of the app, until they do or their user gives them up.
 */
export const uploads = reactive<PhotoUpload[]>([])

const key = () => `photo_uploads_${storage.get('user_id')}`
const keep = () =>
  storage.trySet(
    key(),
    uploads.filter(({ path, state }) => state !== 'done' && !path.startsWith('blob:')),
  )

let restoredFor = -1
onSessionEnd(() => {
  uploads.splice(0)
  restoredFor = -1
})

/** Takes up what an earlier run of the app has left behind. */
export function resumeUploads(): void {
  const left = storage.get<PhotoUpload[]>(key()) ?? []
  if (restoredFor !== currentSession())
    uploads.push(...left.map((one) => (one.albumId ? one : { ...one, state: 'failed' as const })))
  restoredFor = currentSession()
  void sendPhotos()
}

export async function queuePhotos(paths: string[], petId: number, albumId?: number): Promise<void> {
  const session = currentSession()
  const lasting = await Promise.all(paths.map(keepFile))
  if (session !== currentSession()) return
  uploads.push(...lasting.map((path): PhotoUpload => ({ path, petId, albumId, state: 'waiting' })))
  keep()
}

async function send(upload: PhotoUpload): Promise<void> {
  try {
    upload.photoUrl ??= await uploadFile({ filePath: upload.path })
    keep()
    const reply = await addPhoto(upload as Required<PhotoUpload>)
    if (!succeeded(reply) || !reply.data) throw new Error(messageOf(reply, ''))
    Object.assign(upload, { photoId: reply.data, state: 'done' })
  } catch (failure) {
    log('warn', 'pages/albums', '上传照片失败:', failure)
    upload.state = 'failed'
  }
}

let isSending = false
/** Answers how many arrived and how many did not; null while others are under way, which take these along. */
export async function sendPhotos(): Promise<{ done: number; failed: number } | null> {
  if (isSending) return null
  isSending = true
  const count = { done: 0, failed: 0 }
  const next = () => uploads.find(({ state, albumId }) => state === 'waiting' && albumId)
  for (let upload = next(); upload; upload = next()) {
    await send(upload)
    if (upload.state !== 'waiting') count[upload.state]++
    if (uploads.includes(upload)) keep()
  }
  isSending = false
  return count
}

/** They are seen in their album by now, or no longer wanted. */
export function forgetUploads(gone: PhotoUpload[]): void {
  uploads.splice(0, uploads.length, ...uploads.filter((upload) => !gone.includes(upload)))
  for (const { path } of gone) releaseFile(path)
  keep()
}
