import { settings } from '../settings'
import { readFile } from './files'
import { ChooserFailure, chooseImage as pickImage, chooseVideo as pickVideo, type MediaSource } from './media.ts'
import type * as Browser from './media.ts'
import { isAndroid, plugins } from './native/capacitor'
import { removeSavedFile, toFileUri, writeSavedFile } from './saved-files.native'

/** In the packaged app, file inputs open the phone's album or camera, so most functions are the same as in browsers. */
export * from './media.ts'

/**
 * Rejects with a permission error if the user has not allowed the app to use the camera. The packaged app itself only
 * reports that no picture was taken.
 */
async function replaceErrorIfCameraDenied<Picked>(picking: Promise<Picked>, sources: MediaSource[]): Promise<Picked> {
  try {
    return await picking
  } catch (error) {
    const isForbidden = !sources.includes('album') && (await plugins.Camera.checkPermissions()).camera === 'denied'
    throw isForbidden ? new ChooserFailure('chooseMedia:fail auth denied') : error
  }
}
export const chooseImage: typeof Browser.chooseImage = (options) =>
  replaceErrorIfCameraDenied(pickImage(options), options.sourceType)
export const chooseVideo: typeof Browser.chooseVideo = (options) =>
  replaceErrorIfCameraDenied(pickVideo(options), options.sourceType)

/** Saves a picture on Android, in an album with the name of the app. */
async function savePictureOnAndroid(uri: string): Promise<void> {
  const { createAlbum, getAlbumsPath, savePhoto } = plugins.Media
  // Ignores errors, because it fails if the album already exists.
  await createAlbum({ name: settings.name }).catch(() => {})
  const { path } = await getAlbumsPath()
  await savePhoto({ path: uri, albumIdentifier: `${path}/${settings.name}` })
}

/** Opens the share sheet of an iPhone, where the user can save the picture. Rejects if they do something else. */
async function savePictureOnIphone(uri: string): Promise<void> {
  const { activityType } = await plugins.Share.share({ files: [uri] })
  if (!activityType?.endsWith('SaveToCameraRoll')) throw new Error('cancel')
}

export const saveToAlbum: typeof Browser.saveToAlbum = async (path) => {
  // The plugins of both systems need a file on the phone.
  const copy = await writeSavedFile(await readFile(path))
  try {
    await (isAndroid ? savePictureOnAndroid : savePictureOnIphone)(toFileUri(copy))
  } catch (error) {
    throw new ChooserFailure(`saveImageToPhotosAlbum:fail ${(error as Error).message}`)
  } finally {
    void removeSavedFile(copy)
  }
}
