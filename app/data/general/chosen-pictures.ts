import { reactive } from 'vue'
import { getCurrentConfig } from '../../services/environment'
import { isGone, isTemporary, hasSucceeded, type ApiResponse } from '../../services/reply'
import { getSessionNumber, isLoggedIn, onSessionBegin, onSessionEnd, patchUserInfo } from '../../services/session'
import { findFiles, uploadFileOnce } from '../../services/uploaded-files'
import { onAppShow } from '../../shell/app-life'
import { keepFile, releaseFile } from '../../shell/files'
import { log } from '../../shell/log'
import { isConnected, onNetworkChange } from '../../shell/network'
import { storage } from '../../shell/storage'
import { changeHomeCard } from '../spaces/home-cards'
import { updateCover } from '../spaces/space'
import { updateUser } from '../users/user'

/** Where a picture goes: the user's own, or the space with that id, whose cover it becomes. */
type Place = 'avatar' | number

interface ChosenPicture {
  /** On the phone. */
  path: string
  isSending: boolean
  /** The backend does not want it like this: it is sent again only when the user says so. */
  isRefused?: boolean
}

/**
 * New avatars and covers that the backend does not have yet. They outlive the end of the app, and go out by themselves
 * with the next start or when the network is back.
 */
export const chosenPictures = reactive(new Map<Place, ChosenPicture>())

const key = () => `photo_uploads_${storage.get('user_id')}_chosen`
const store = () => storage.trySet(key(), [...chosenPictures])
function recall(): void {
  const left = (isLoggedIn() && storage.get<[Place, ChosenPicture][]>(key())) || []
  for (const [place, picture] of left) chosenPictures.set(place, { ...picture, isSending: false })
}
recall()

/** Takes the place of one that is still on its way there. */
export async function choosePicture(place: Place, chosen: string): Promise<void> {
  const before = chosenPictures.get(place)
  chosenPictures.set(place, { path: await keepFile(chosen), isSending: false })
  store()
  if (before && !before.isSending) releaseFile(before.path)
}

export function forgetPicture(place: Place): void {
  const picture = chosenPictures.get(place)
  if (!picture) return
  chosenPictures.delete(place)
  store()
  releaseFile(picture.path)
}

/** An address that also works outside this installation. */
const absolute = (path: string) => (path.startsWith('/') ? new URL(path, getCurrentConfig().BASE_URL).href : path)

const deliver = (place: Place, url: string): Promise<ApiResponse> =>
  place === 'avatar' ? updateUser({ avatar: url }) : updateCover(place, url)

function show(place: Place, url: string): void {
  if (place === 'avatar') patchUserInfo({ avatar: url })
  else changeHomeCard(place, { spaceImag: url })
}

/** Answers what the backend says, and null when another picture has taken its place meanwhile. Fails like any call. */
export async function sendPicture(place: Place, hand = deliver): Promise<ApiResponse | null> {
  const picture = chosenPictures.get(place)
  if (!picture) return null
  const session = getSessionNumber()
  const isWanted = () => session === getSessionNumber() && chosenPictures.get(place) === picture
  picture.isSending = true
  try {
    const directory = place === 'avatar' ? undefined : 'space/cover'
    const url = absolute(await uploadFileOnce(picture.path, directory))
    const reply = isWanted() ? await hand(place, url) : null
    if (!isWanted()) return null
    picture.isRefused = !hasSucceeded(reply)
    if (!picture.isRefused) {
      show(place, url)
      forgetPicture(place)
    }
    return reply
  } catch (failure) {
    picture.isRefused = !isTemporary(failure)
    // There is nobody left to have it.
    if (isGone(failure) && isWanted()) forgetPicture(place)
    throw failure
  } finally {
    picture.isSending = false
    if (session === getSessionNumber()) {
      store()
      if (!isWanted()) releaseFile(picture.path)
    }
  }
}

function sendWaiting(): void {
  for (const [place, { isSending, isRefused }] of chosenPictures) {
    if (isSending || isRefused) continue
    sendPicture(place).catch((failure) => log('warn', 'chosen-pictures', '图片没有传上去:', failure))
  }
}

/** Takes up what an earlier run of the app has left behind. */
export async function resumePictures(): Promise<void> {
  const left = [...chosenPictures].filter(([, { isSending }]) => !isSending)
  const pathNow = await findFiles(left.map(([, { path }]) => path))
  for (const [place, picture] of left) {
    picture.path = pathNow(picture.path)
    if (!picture.path) forgetPicture(place)
  }
  store()
  sendWaiting()
}

onNetworkChange(() => isConnected() && sendWaiting())
onAppShow(sendWaiting)
onSessionBegin(() => {
  recall()
  void resumePictures()
})
onSessionEnd(() => chosenPictures.clear())
