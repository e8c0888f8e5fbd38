import { settings } from '../settings'
import { readFile } from './files'
import { ChooserFailure, chooseImage as choose, chooseVideo as chooseFilm, type MediaSource } from './media.ts'
import type * as Browser from './media.ts'
import { isAndroid, plugins } from './native/capacitor'
import { remove, uriOf, write } from './saved-files.native'

/** The frame opens the phone's own album and camera where a browser opens its chooser. */
export * from './media.ts'

/** Of a camera that the user has forbidden the frame says no more than that no picture was taken. */
async function explained<Picked>(choice: Promise<Picked>, sources: MediaSource[]): Promise<Picked> {
  try {
    return await choice
  } catch (failure) {
    const isForbidden = !sources.includes('album') && (await plugins.Camera.checkPermissions()).camera === 'denied'
    throw isForbidden ? new ChooserFailure('chooseMedia:fail auth denied') : failure
  }
}
export const chooseImage: typeof Browser.chooseImage = (options) => explained(choose(options), options.sourceType)
export const chooseVideo: typeof Browser.chooseVideo = (options) => explained(chooseFilm(options), options.sourceType)

/** Android keeps the app's pictures in an album of their own. */
async function saveOnAndroid(uri: string): Promise<void> {
  const { createAlbum, getAlbumsPath, savePhoto } = plugins.Media
  // It fails when the album is there.
  await createAlbum({ name: settings.name }).catch(() => {})
  const { path } = await getAlbumsPath()
  await savePhoto({ path: uri, albumIdentifier: `${path}/${settings.name}` })
}

/** An iPhone's own sheet has "save", among other things that can be done with a picture. */
async function saveOnIphone(uri: string): Promise<void> {
  const { activityType } = await plugins.Share.share({ files: [uri] })
  if (!activityType?.endsWith('SaveToCameraRoll')) throw new Error('cancel')
}

export const saveToAlbum: typeof Browser.saveToAlbum = async (path) => {
  // Both take it from a file of the phone's.
  const copy = await write(await readFile(path))
  try {
    await (isAndroid ? saveOnAndroid : saveOnIphone)(uriOf(copy))
  } catch (failure) {
    throw new ChooserFailure(`saveImageToPhotosAlbum:fail ${(failure as Error).message}`)
  } finally {
    void remove(copy)
  }
}
