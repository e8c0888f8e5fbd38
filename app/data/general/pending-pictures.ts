import { reactive } from 'vue'
import { getCurrentConfig } from '../../services/environment'
import { isGoneError, isTemporaryError, hasSucceeded, type ApiResponse } from '../../services/reply'
import { getCurrentSessionId, isLoggedIn, onSessionBegin, onSessionEnd, patchUserInfo } from '../../services/session'
import { findCurrentPaths, uploadFileOnce } from '../../services/uploaded-files'
import { onAppShow } from '../../shell/app-life'
import { saveChosenFile, removeLocalFile } from '../../shell/files'
import { log } from '../../shell/log'
import { isConnected, onNetworkChange } from '../../shell/network'
import { storage } from '../../shell/storage'
import { updateSpaceInLists } from '../spaces/home-cards'
import { updateSpaceCover } from '../spaces/space'
import { updateUser } from '../users/user'

/** What a picture is used for: "avatar" for the user's own picture, or the id of a space for its cover. */
type PictureTarget = 'avatar' | number

interface PendingPicture {
  /** Path of the file on the phone. */
  path: string
  isSending: boolean
  /** True if the backend has rejected the picture. Then it is only uploaded again if the user asks for it. */
  isRefused?: boolean
}

/**
 * New avatars and covers that haven't been uploaded yet. They are stored on the phone, and are uploaded when the app
 * starts or the network is available again.
 */
export const pendingPictures = reactive(new Map<PictureTarget, PendingPicture>())

const buildStorageKey = () => `photo_uploads_${storage.get('user_id')}_chosen`
const savePendingPictures = () => storage.trySet(buildStorageKey(), [...pendingPictures])
function loadPendingPictures(): void {
  const savedPictures = (isLoggedIn() && storage.get<[PictureTarget, PendingPicture][]>(buildStorageKey())) || []
  for (const [target, picture] of savedPictures) pendingPictures.set(target, { ...picture, isSending: false })
}
loadPendingPictures()

/** Adds a new avatar or cover. It replaces an earlier picture for the same target that hasn't been uploaded yet. */
export async function addPendingPicture(target: PictureTarget, path: string): Promise<void> {
  const previousPicture = pendingPictures.get(target)
  pendingPictures.set(target, { path: await saveChosenFile(path), isSending: false })
  savePendingPictures()
  if (previousPicture && !previousPicture.isSending) removeLocalFile(previousPicture.path)
}

export function removePendingPicture(target: PictureTarget): void {
  const picture = pendingPictures.get(target)
  if (!picture) return
  pendingPictures.delete(target)
  savePendingPictures()
  removeLocalFile(picture.path)
}

/** Converts a path to a complete URL, so that it can also be used outside this app. */
const toAbsoluteUrl = (path: string) => (path.startsWith('/') ? new URL(path, getCurrentConfig().BASE_URL).href : path)

const savePictureUrl = (target: PictureTarget, url: string): Promise<ApiResponse> =>
  target === 'avatar' ? updateUser({ avatar: url }) : updateSpaceCover(target, url)

function showUploadedPicture(target: PictureTarget, url: string): void {
  if (target === 'avatar') patchUserInfo({ avatar: url })
  else updateSpaceInLists(target, { spaceImag: url })
}

/**
 * Uploads a new avatar or cover. Resolves to the backend's reply, or to null if the user has chosen another picture or
 * signed out in the meantime. Rejects if a request fails.
 */
export async function uploadPendingPicture(
  target: PictureTarget,
  saveUrl = savePictureUrl,
): Promise<ApiResponse | null> {
  const picture = pendingPictures.get(target)
  if (!picture) return null
  const session = getCurrentSessionId()
  const isPictureStillPending = () => session === getCurrentSessionId() && pendingPictures.get(target) === picture
  picture.isSending = true
  try {
    const directory = target === 'avatar' ? undefined : 'space/cover'
    const url = toAbsoluteUrl(await uploadFileOnce(picture.path, directory))
    const reply = isPictureStillPending() ? await saveUrl(target, url) : null
    if (!isPictureStillPending()) return null
    picture.isRefused = !hasSucceeded(reply)
    if (!picture.isRefused) {
      showUploadedPicture(target, url)
      removePendingPicture(target)
    }
    return reply
  } catch (error) {
    picture.isRefused = !isTemporaryError(error)
    // The space has been deleted, so the picture isn't needed any more.
    if (isGoneError(error) && isPictureStillPending()) removePendingPicture(target)
    throw error
  } finally {
    picture.isSending = false
    if (session === getCurrentSessionId()) {
      savePendingPictures()
      if (!isPictureStillPending()) removeLocalFile(picture.path)
    }
  }
}

function uploadWaitingPictures(): void {
  for (const [target, { isSending, isRefused }] of pendingPictures) {
    if (isSending || isRefused) continue
    uploadPendingPicture(target).catch((error) => log('warn', 'chosen-pictures', '图片没有传上去:', error))
  }
}

/** Uploads the pictures that were still waiting when the app was closed. Removes those whose files no longer exist. */
export async function resumePendingPictures(): Promise<void> {
  const waitingPictures = [...pendingPictures].filter(([, { isSending }]) => !isSending)
  const findCurrentPath = await findCurrentPaths(waitingPictures.map(([, { path }]) => path))
  for (const [target, picture] of waitingPictures) {
    picture.path = findCurrentPath(picture.path)
    if (!picture.path) removePendingPicture(target)
  }
  savePendingPictures()
  uploadWaitingPictures()
}

function loadAndUploadPendingPictures(): void {
  loadPendingPictures()
  void resumePendingPictures()
}

onNetworkChange(() => isConnected() && uploadWaitingPictures())
onAppShow(uploadWaitingPictures)
onSessionBegin(loadAndUploadPendingPictures)
onSessionEnd(() => pendingPictures.clear())
