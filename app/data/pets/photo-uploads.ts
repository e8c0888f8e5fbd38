import { reactive, ref } from 'vue'
import { isGone, isTemporary, getErrorMessage, hasSucceeded, getUploadErrorMessage } from '../../services/reply'
import { withoutErrorToasts } from '../../services/request'
import { getSessionNumber, isLoggedIn, onSessionBegin, onSessionEnd } from '../../services/session'
import { findFiles, uploadFileOnce } from '../../services/uploaded-files'
import { oneAtATime } from '../../services/one-at-a-time'
import { onAppShow } from '../../shell/app-life'
import { keepFile, releaseFile, whereIs } from '../../shell/files'
import { log } from '../../shell/log'
import { isConnected, onNetworkChange } from '../../shell/network'
import { oneWindowAtATime, storage } from '../../shell/storage'
import { addPhoto, createAlbum, DEFAULT_ALBUM, listAlbums } from './album'

/** A chosen photo on its way to an album. */
export interface PhotoUpload {
  id: string
  /** On the phone. */
  path: string
  petId: number
  /** None for a photo that was taken while no album was on show: it goes into the default one. */
  albumId?: number
  /** The photo that it has become, and where the backend keeps its file. */
  photoId?: number
  photoUrl?: string
  /**
   * `saving`: the phone puts its file away. `failed`: the backend does not want it like this, and the user has to
   * decide.
   */
  state: 'saving' | 'waiting' | 'failed' | 'done'
  /** The phone holds it past the end of the app. */
  isKept?: boolean
}

/**
 * Photos that go to the backend one after the other, wherever the user is by then. Those that did not arrive stay on the
 * phone past the end of the app, and go on by themselves as soon as the backend answers, or with the next start.
 */
export const uploads = reactive<PhotoUpload[]>([])
/** Nothing goes out just now: the backend does not answer, or it has had enough for today and says so in these words. */
export const isHeldUp = ref(false)
export const enoughForToday = ref('')

const key = () => `photo_uploads_${storage.get('user_id')}`
/** What the phone holds, also by another window of the app. */
const kept = () => storage.get<PhotoUpload[]>(key()) ?? []
/** The session whose photos these are. */
let restoredFor = -1

/** Holds the present state of photos, or forgets those that are no longer among them. */
function keep(changed: PhotoUpload[]): void {
  if (restoredFor !== getSessionNumber()) return
  const ids = new Set(changed.map(({ id }) => id))
  const wanted = uploads.filter(({ id }) => ids.has(id))
  const isKept = storage.trySet(key(), [...kept().filter(({ id }) => !ids.has(id)), ...wanted])
  for (const upload of wanted) upload.isKept = isKept
}

/** Takes up what an earlier run of the app has left behind. */
export async function resumeUploads(): Promise<void> {
  if (!isLoggedIn() || restoredFor === getSessionNumber()) return goOn()
  restoredFor = getSessionNumber()
  // An earlier version gave them no id, and held for refused what only had no network.
  const old = kept().filter(({ id }) => !id)
  const known = kept().map((one) => (one.id ? one : { ...one, id: one.path, state: 'waiting' as const }))
  const isKept = storage.trySet(key(), known)
  const left = known.map((one): PhotoUpload =>
    reactive({ ...one, isKept, state: one.state === 'waiting' ? 'saving' : one.state }),
  )
  uploads.push(...left)
  forgetUploads(left.filter(({ state }) => state === 'done'))
  // Some of these have arrived after all: they left no file, and nobody misses them.
  const places = await Promise.all(old.map(({ path }) => whereIs(path)))
  const arrived = old.filter((_, index) => !places[index]).map(({ path }) => path)
  forgetUploads(left.filter(({ id }) => arrived.includes(id)))
  const pathNow = await findFiles(left.filter(({ id }) => !arrived.includes(id)).map(({ path }) => path))
  // Another window may be sending the others: what is noted of them is its own.
  const moved = left.filter(({ path }) => pathNow(path) !== path)
  for (const upload of moved) upload.path = pathNow(upload.path)
  forgetUploads(moved.filter(({ path }) => !path))
  keep(moved)
  for (const upload of left) if (upload.state === 'saving') upload.state = 'waiting'
  void sendPhotos()
}

/**
 * Shows them at once; resolves when the end of the app would no longer lose them. Should it end before, the next start
 * tells the user what is missing.
 */
export async function queuePhotos(paths: string[], petId: number, albumId?: number): Promise<void> {
  const added = paths.map((path): PhotoUpload => reactive({ id: path, path, petId, albumId, state: 'saving' }))
  uploads.push(...added)
  keep(added)
  const putAway = async (upload: PhotoUpload) => {
    upload.path = await keepFile(upload.path)
    if (uploads.includes(upload)) keep([upload])
    else releaseFile(upload.path)
  }
  await Promise.all(added.map(putAway))
  for (const upload of added) upload.state = 'waiting'
}

/** The album for photos without one. */
async function findDefaultAlbum(petId: number): Promise<number> {
  const known = await withoutErrorToasts(() => listAlbums(petId))
  const album = known.data?.list.find(({ title, isAuto }) => title === DEFAULT_ALBUM && !isAuto)
  if (album) return album.id
  const reply = await withoutErrorToasts(() => createAlbum(petId, DEFAULT_ALBUM, '自动创建的默认相册'))
  if (!hasSucceeded(reply) || !reply.data) throw new Error(getErrorMessage(reply, '创建相册失败'))
  return reply.data
}

/** Answers false when there is no use in going on. */
async function send(upload: PhotoUpload): Promise<boolean> {
  // Another window of the app has been faster.
  if (upload.isKept && !kept().some(({ id, state }) => id === upload.id && state !== 'done')) {
    uploads.splice(uploads.indexOf(upload), 1)
    return true
  }
  const hadAlbum = !!upload.albumId
  try {
    const photoUrl = await uploadFileOnce(upload.path)
    upload.albumId ??= await findDefaultAlbum(upload.petId)
    const { petId, albumId } = upload
    const reply = await withoutErrorToasts(() => addPhoto({ petId, albumId, photoUrl }))
    if (!hasSucceeded(reply) || !reply.data) throw new Error(getErrorMessage(reply, ''))
    Object.assign(upload, { photoId: reply.data, photoUrl, state: 'done' })
  } catch (failure) {
    log('warn', 'photo-uploads', '上传照片失败:', failure)
    enoughForToday.value = getUploadErrorMessage(failure, '')
    if (isTemporary(failure)) return false
    // Somebody has deleted its album: it goes into the default one.
    if (isGone(failure) && hadAlbum) upload.albumId = undefined
    else upload.state = 'failed'
  }
  keep([upload])
  return true
}

const SHORTEST_PAUSE = 5000
const LONGEST_PAUSE = 60_000
/** Until a photo is sent to see whether the next day has begun where the backend stands. */
const PAUSE_OF_THE_DAY = 3_600_000
let pause = SHORTEST_PAUSE
let restsUntil = 0
let nextTry: ReturnType<typeof setTimeout> | undefined

/**
 * Answers how many arrived and how many did not; nothing while others are under way, which take these along. What is
 * still waiting then goes on by itself.
 */
export const { run: sendPhotos } = oneAtATime(async (): Promise<{ done: number; failed: number }> => {
  clearTimeout(nextTry)
  const count = { done: 0, failed: 0 }
  const next = () => uploads.find(({ state }) => state === 'waiting')
  for (let upload = next(); upload; upload = next()) {
    const session = getSessionNumber()
    const goesOn = await oneWindowAtATime(`photo-${upload.id}`, () => send(upload))
    if (session !== getSessionNumber()) continue
    isHeldUp.value = !goesOn
    if (!goesOn) break
    enoughForToday.value = ''
    pause = SHORTEST_PAUSE
    if (upload.state === 'done' || upload.state === 'failed') count[upload.state]++
  }
  if (enoughForToday.value) {
    restsUntil = Date.now() + PAUSE_OF_THE_DAY
    nextTry = setTimeout(sendPhotos, PAUSE_OF_THE_DAY)
  } else if (isHeldUp.value) {
    nextTry = setTimeout(sendPhotos, pause)
    pause = Math.min(2 * pause, LONGEST_PAUSE)
  }
  return count
})

/** They are seen in their album by now, or no longer wanted. */
export function forgetUploads(gone: PhotoUpload[]): void {
  if (!gone.length) return
  uploads.splice(0, uploads.length, ...uploads.filter((upload) => !gone.includes(upload)))
  for (const { path } of gone) releaseFile(path)
  keep(gone)
}

const isResting = () => !!enoughForToday.value && Date.now() < restsUntil
const goOn = () => void (isConnected() && isHeldUp.value && !isResting() && sendPhotos())
onNetworkChange(goOn)
onAppShow(goOn)
onSessionBegin(resumeUploads)
onSessionEnd(() => {
  uploads.splice(0)
  isHeldUp.value = false
  enoughForToday.value = ''
})
