import { reactive, ref } from 'vue'
import {
  isGoneError,
  isTemporaryError,
  getErrorMessage,
  hasSucceeded,
  getUploadErrorMessage,
} from '../../services/reply'
import { withoutErrorToasts } from '../../services/request'
import { getCurrentSessionId, isLoggedIn, onSessionBegin, onSessionEnd } from '../../services/session'
import { findCurrentPaths, uploadFileOnce } from '../../services/uploaded-files'
import { oneAtATime } from '../../services/one-at-a-time'
import { onAppShow } from '../../shell/app-life'
import { saveChosenFile, removeLocalFile, findCurrentFilePath } from '../../shell/files'
import { log } from '../../shell/log'
import { isConnected, onNetworkChange } from '../../shell/network'
import { runWithLock, storage } from '../../shell/storage'
import { addPhoto, createAlbum, DEFAULT_ALBUM, listAlbums } from './album'

/** A photo that the user has chosen, and that is being uploaded to an album. */
export interface PhotoUpload {
  id: string
  /** The path of the file on the phone. */
  path: string
  petId: number
  /** Missing if the user added the photo while no album was open. It is then added to the default album. */
  albumId?: number
  /** The id of the photo in the album. `photoUrl` is the URL of its file. Both are set after the upload. */
  photoId?: number
  photoUrl?: string
  /**
   * - `saving`: the file is being saved on the phone.
   * - `waiting`: the photo will be sent next, or as soon as the backend is available.
   * - `failed`: the backend has refused the photo, and the user must decide what to do.
   * - `done`: the photo is in the album.
   */
  state: 'saving' | 'waiting' | 'failed' | 'done'
  /** Whether the upload is stored on the phone, so that it continues after a restart of the app. */
  isKept?: boolean
}

/**
 * The photos that are being uploaded, one after the other. Uploads continue when the user opens another page.
 * Unfinished ones are stored on the phone, and continue when the backend is available again or the app is restarted.
 */
export const uploads = reactive<PhotoUpload[]>([])
/** True while no photos are sent, because the backend is not available or the daily limit is reached. */
export const areUploadsPaused = ref(false)
/** The message to show if the daily limit for uploads is reached, otherwise an empty text. */
export const dailyLimitMessage = ref('')

const buildUploadsKey = () => `photo_uploads_${storage.get('user_id')}`
/** Reads the uploads that are stored on the phone. Another window of the app may have changed them. */
const readStoredUploads = () => storage.get<PhotoUpload[]>(buildUploadsKey()) ?? []
/** The id of the session in which the stored uploads were last loaded. */
let restoredSessionId = -1

/** Stores the changed uploads on the phone. Removes those from the storage that are no longer in `uploads`. */
function saveUploads(changedUploads: PhotoUpload[]): void {
  if (restoredSessionId !== getCurrentSessionId()) return
  const ids = new Set(changedUploads.map(({ id }) => id))
  const remainingUploads = uploads.filter(({ id }) => ids.has(id))
  const isKept = storage.trySet(buildUploadsKey(), [
    ...readStoredUploads().filter(({ id }) => !ids.has(id)),
    ...remainingUploads,
  ])
  for (const upload of remainingUploads) upload.isKept = isKept
}

/**
 * Loads the uploads that were stored before the app was closed, and sends them. If they are already loaded, only sends
 * photos that are waiting for the backend.
 */
export async function restoreUploads(): Promise<void> {
  if (!isLoggedIn() || restoredSessionId === getCurrentSessionId()) return retryPausedUploads()
  restoredSessionId = getCurrentSessionId()
  // An earlier version stored uploads without an id. It marked them as failed even if only the network was missing, so
  // they are sent again.
  const oldUploads = readStoredUploads().filter(({ id }) => !id)
  const storedUploads = readStoredUploads().map((upload) =>
    upload.id ? upload : { ...upload, id: upload.path, state: 'waiting' as const },
  )
  const isKept = storage.trySet(buildUploadsKey(), storedUploads)
  const restoredUploads = storedUploads.map((upload): PhotoUpload =>
    reactive({ ...upload, isKept, state: upload.state === 'waiting' ? 'saving' : upload.state }),
  )
  uploads.push(...restoredUploads)
  removeUploads(restoredUploads.filter(({ state }) => state === 'done'))
  // The earlier version deleted the file of a photo as soon as the photo was in its album. So if the file of an old
  // upload is missing, the upload is complete and can be removed without a message.
  const currentPaths = await Promise.all(oldUploads.map(({ path }) => findCurrentFilePath(path)))
  const completedIds = oldUploads.filter((_, index) => !currentPaths[index]).map(({ path }) => path)
  removeUploads(restoredUploads.filter(({ id }) => completedIds.includes(id)))
  const getCurrentPath = await findCurrentPaths(
    restoredUploads.filter(({ id }) => !completedIds.includes(id)).map(({ path }) => path),
  )
  // After a restart of the app, the file of an upload can have a new path. Only uploads with a new path are stored
  // again, because another window of the app may be sending the other uploads and storing their state.
  const movedUploads = restoredUploads.filter(({ path }) => getCurrentPath(path) !== path)
  for (const upload of movedUploads) upload.path = getCurrentPath(upload.path)
  removeUploads(movedUploads.filter(({ path }) => !path))
  saveUploads(movedUploads)
  for (const upload of restoredUploads) if (upload.state === 'saving') upload.state = 'waiting'
  void sendPhotos()
}

/**
 * Adds photos to `uploads`, so that the album shows them at once. Resolves when they are saved on the phone and would
 * survive a restart of the app. If the app is closed before that, a message at the next start says how many are
 * missing.
 */
export async function queuePhotos(paths: string[], petId: number, albumId?: number): Promise<void> {
  const newUploads = paths.map((path): PhotoUpload => reactive({ id: path, path, petId, albumId, state: 'saving' }))
  uploads.push(...newUploads)
  saveUploads(newUploads)
  const savePhotoFile = async (upload: PhotoUpload) => {
    upload.path = await saveChosenFile(upload.path)
    if (uploads.includes(upload)) saveUploads([upload])
    else removeLocalFile(upload.path)
  }
  await Promise.all(newUploads.map(savePhotoFile))
  for (const upload of newUploads) upload.state = 'waiting'
}

/** Returns the id of the default album. Creates the album if there is none. */
async function getDefaultAlbumId(petId: number): Promise<number> {
  const albumsReply = await withoutErrorToasts(() => listAlbums(petId))
  const album = albumsReply.data?.list.find(({ title, isAuto }) => title === DEFAULT_ALBUM && !isAuto)
  if (album) return album.id
  const reply = await withoutErrorToasts(() => createAlbum(petId, DEFAULT_ALBUM, '自动创建的默认相册'))
  if (!hasSucceeded(reply) || !reply.data) throw new Error(getErrorMessage(reply, '创建相册失败'))
  return reply.data
}

/** Uploads a photo and adds it to its album. Returns false if no photo can be sent at the moment. */
async function sendPhoto(upload: PhotoUpload): Promise<boolean> {
  // Another window of the app has already sent this photo.
  if (upload.isKept && !readStoredUploads().some(({ id, state }) => id === upload.id && state !== 'done')) {
    uploads.splice(uploads.indexOf(upload), 1)
    return true
  }
  const hadAlbum = !!upload.albumId
  try {
    const photoUrl = await uploadFileOnce(upload.path)
    upload.albumId ??= await getDefaultAlbumId(upload.petId)
    const { petId, albumId } = upload
    const reply = await withoutErrorToasts(() => addPhoto({ petId, albumId, photoUrl }))
    if (!hasSucceeded(reply) || !reply.data) throw new Error(getErrorMessage(reply, ''))
    Object.assign(upload, { photoId: reply.data, photoUrl, state: 'done' })
  } catch (error) {
    log('warn', 'photo-uploads', '上传照片失败:', error)
    dailyLimitMessage.value = getUploadErrorMessage(error, '')
    if (isTemporaryError(error)) return false
    // The album was deleted in the meantime, so the photo is sent again and added to the default album.
    if (isGoneError(error) && hadAlbum) upload.albumId = undefined
    else upload.state = 'failed'
  }
  saveUploads([upload])
  return true
}

const MIN_RETRY_DELAY = 5000
const MAX_RETRY_DELAY = 60_000
/**
 * Milliseconds after which the app tries to send a photo again when the daily limit was reached. It doesn't wait for
 * midnight, because the backend may be in another time zone.
 */
const DAILY_LIMIT_RETRY_DELAY = 3_600_000
let retryDelay = MIN_RETRY_DELAY
let dailyLimitRetryTime = 0
let retryTimer: ReturnType<typeof setTimeout> | undefined

/**
 * Sends all waiting photos. Returns how many were added to their album and how many were refused. Returns undefined if
 * an earlier call is still sending photos, because that call also sends the new ones. If the backend is not available,
 * the remaining photos are sent later automatically.
 */
export const { run: sendPhotos } = oneAtATime(sendWaitingPhotos)

async function sendWaitingPhotos(): Promise<{ done: number; failed: number }> {
  clearTimeout(retryTimer)
  const count = { done: 0, failed: 0 }
  const findWaitingUpload = () => uploads.find(({ state }) => state === 'waiting')
  for (let upload = findWaitingUpload(); upload; upload = findWaitingUpload()) {
    const session = getCurrentSessionId()
    const canContinue = await runWithLock(`photo-${upload.id}`, () => sendPhoto(upload))
    if (session !== getCurrentSessionId()) continue
    areUploadsPaused.value = !canContinue
    if (!canContinue) break
    dailyLimitMessage.value = ''
    retryDelay = MIN_RETRY_DELAY
    if (upload.state === 'done' || upload.state === 'failed') count[upload.state]++
  }
  if (dailyLimitMessage.value) {
    dailyLimitRetryTime = Date.now() + DAILY_LIMIT_RETRY_DELAY
    retryTimer = setTimeout(sendPhotos, DAILY_LIMIT_RETRY_DELAY)
  } else if (areUploadsPaused.value) {
    retryTimer = setTimeout(sendPhotos, retryDelay)
    retryDelay = Math.min(2 * retryDelay, MAX_RETRY_DELAY)
  }
  return count
}

/**
 * Removes uploads and deletes their files, because the album already shows the photos or the user no longer wants them.
 */
export function removeUploads(removedUploads: PhotoUpload[]): void {
  if (!removedUploads.length) return
  uploads.splice(0, uploads.length, ...uploads.filter((upload) => !removedUploads.includes(upload)))
  for (const { path } of removedUploads) removeLocalFile(path)
  saveUploads(removedUploads)
}

const isDailyUploadLimitReached = () => !!dailyLimitMessage.value && Date.now() < dailyLimitRetryTime
const retryPausedUploads = () =>
  void (isConnected() && areUploadsPaused.value && !isDailyUploadLimitReached() && sendPhotos())

/** Empties `uploads` when the user signs out. The stored uploads are loaded again when the user signs in again. */
function clearUploads(): void {
  uploads.splice(0)
  areUploadsPaused.value = false
  dailyLimitMessage.value = ''
}

onNetworkChange(retryPausedUploads)
onAppShow(retryPausedUploads)
onSessionBegin(restoreUploads)
onSessionEnd(clearUploads)
