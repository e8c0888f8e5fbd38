import { readFile } from './files'
import { ChooserFailure, chooseImage as choose, chooseVideo as chooseFilm, type MediaSource } from './media.ts'
import type * as Browser from './media.ts'
import { isAndroid, plugins } from './native/capacitor'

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

const ALBUM = 'Tessivo'

/** Android keeps the app's pictures in an album of their own, an iPhone among all others. */
async function findAlbum(): Promise<string | undefined> {
  if (!isAndroid) return undefined
  // It fails when the album is there.
  await plugins.Media.createAlbum({ name: ALBUM }).catch(() => {})
  return `${(await plugins.Media.getAlbumsPath()).path}/${ALBUM}`
}

export const saveToAlbum: typeof Browser.saveToAlbum = async (path) => {
  const file = await readFile(path)
  const address = await new Promise<string>((resolve) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.readAsDataURL(file)
  })
  const what = { path: address, albumIdentifier: await findAlbum() }
  const { savePhoto, saveVideo } = plugins.Media
  await (file.type.startsWith('video/') ? saveVideo(what) : savePhoto(what)).catch(({ code, message }) => {
    throw new ChooserFailure(`saveImageToPhotosAlbum:fail ${code === 'accessDenied' ? 'auth deny' : message}`)
  })
}
