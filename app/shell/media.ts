import { pathFor, readFile } from './files'
import { isAvif, isHeic, openHeic } from './heic'
import { simulatedPhone } from './simulated-phone'

export type MediaSource = 'album' | 'camera'

export interface PickedFile {
  path: string
  /** Bytes. */
  size: number
  name?: string
}

/** How a chooser fails: the text tells a cancel from a refused permission. */
export class ChooserFailure extends Error {
  constructor(
    readonly errMsg: string,
    readonly code?: number,
  ) {
    super(errMsg)
  }
}

function pickFiles(accept: string, sources: MediaSource[], multiple: boolean, operation: string): Promise<File[]> {
  const onlyCamera = sources.length === 1 && sources[0] === 'camera'
  if (simulatedPhone.permissions[onlyCamera ? 'camera' : 'album'] === false) {
    return Promise.reject(new ChooserFailure(`${operation}:fail auth denied`))
  }
  const { picks } = simulatedPhone
  if (picks === 'cancel') return Promise.reject(new ChooserFailure(`${operation}:fail cancel`))
  if (picks) return Promise.resolve([...picks])
  return new Promise((resolve, reject) => {
    const input = document.createElement('input')
    input.type = 'file'
    input.accept = accept
    input.multiple = multiple
    if (onlyCamera) input.capture = 'environment'
    // iOS drops the answer of an input that is not in the document.
    input.hidden = true
    document.body.append(input)
    input.onchange = () => {
      resolve([...(input.files ?? [])])
      input.remove()
    }
    input.oncancel = () => {
      reject(new ChooserFailure(`${operation}:fail cancel`))
      input.remove()
    }
    input.click()
  })
}

/** Longest side of a compressed picture, in px. */
const LONGEST_SIDE = 2048
const SMALL_ENOUGH = 1024 * 1024

/** A picture to draw from. Fails when nobody can read the file. */
export const openPicture = (file: Blob): Promise<ImageBitmap> =>
  createImageBitmap(file).catch(async (failure: unknown) => {
    if (await isHeic(file)) return openHeic(file)
    throw failure
  })

/**
 * Makes a camera picture small enough for a bad network, and one that everybody can see. What cannot be drawn here
 * stays as it is.
 */
export async function compress(file: Blob): Promise<Blob> {
  const isUnusual = (await isHeic(file)) || (await isAvif(file))
  if (!isUnusual && (file.size <= SMALL_ENOUGH || !/jpe?g|png|webp/.test(file.type))) return file
  try {
    const picture = await openPicture(file)
    const scale = Math.min(1, LONGEST_SIDE / Math.max(picture.width, picture.height))
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(picture.width * scale)
    canvas.height = Math.round(picture.height * scale)
    const type = file.type === 'image/png' ? 'image/png' : 'image/jpeg'
    const context = canvas.getContext('2d')!
    // A JPEG has nothing transparent, and what was so would be black.
    if (type === 'image/jpeg') {
      context.fillStyle = 'white'
      context.fillRect(0, 0, canvas.width, canvas.height)
    }
    context.drawImage(picture, 0, 0, canvas.width, canvas.height)
    const smaller = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.85))
    picture.close()
    return smaller && (isUnusual || smaller.size < file.size) ? smaller : file
  } catch {
    return file
  }
}

function canBeShown(file: Blob): Promise<boolean> {
  const picture = new Image()
  const answer = new Promise<boolean>((resolve) => {
    picture.onload = () => resolve(true)
    picture.onerror = () => resolve(false)
  })
  picture.src = URL.createObjectURL(file)
  return answer.finally(() => URL.revokeObjectURL(picture.src))
}

/** Bytes. To open a whole photo takes an old phone a second. */
const BEGINNING = 256 * 1024

/** Whether there is a picture in a file. */
export async function isPicture(path: string): Promise<boolean> {
  const file = await readFile(path)
  return (await canBeShown(file.slice(0, BEGINNING))) || (await isHeic(file)) || canBeShown(file)
}

export interface ChooseImageOptions {
  count: number
  sizeType: string[]
  sourceType: MediaSource[]
}

export interface PickedImages {
  tempFilePaths: string[]
  tempFiles: PickedFile[]
  /** How many the user picked beyond `count`; a browser cannot stop them. */
  leftOut: number
}

/**
 * Answers at once, with the pictures as they lie on the phone: to compress several takes many seconds, and until they
 * are in the page's hands the end of the app would lose them. Each becomes smaller when it is sent.
 */
export async function chooseImage(options: ChooseImageOptions): Promise<PickedImages> {
  const picked = await pickFiles('image/*', options.sourceType, options.count > 1, 'chooseImage')
  const files = picked.slice(0, options.count)
  const tempFiles = files.map((file) => ({ path: pathFor(file), size: file.size, name: file.name }))
  return { tempFilePaths: tempFiles.map(({ path }) => path), tempFiles, leftOut: picked.length - files.length }
}

/** How films begin, in hexadecimal digits: MP4 and its relatives; WebM, AVI, OGG, FLV, MPEG and WMV. */
const FILM =
  /^(.{8}(66747970|6d6f6f76|6d646174|77696465|66726565|736b6970)|1a45dfa3|52494646|4f676753|464c56|000001b[3a]|3026b275)/

/** Whether a file begins like a film: one that this phone cannot play may well play elsewhere. */
export async function isFilm(path: string): Promise<boolean> {
  const beginning = new Uint8Array(await (await readFile(path)).slice(0, 8).arrayBuffer())
  return FILM.test([...beginning].map((byte) => byte.toString(16).padStart(2, '0')).join(''))
}

export interface PickedVideo {
  tempFilePath: string
  thumbTempFilePath?: string
  /** Seconds. */
  duration?: number
  /** Bytes. */
  size?: number
}

export async function chooseVideo(options: { sourceType: MediaSource[] }): Promise<PickedVideo | undefined> {
  const [file] = await pickFiles('video/*', options.sourceType, false, 'chooseMedia')
  if (!file) return undefined
  const tempFilePath = pathFor(file)
  return { tempFilePath, size: file.size, ...(await lookInto(tempFilePath)) }
}

/** Length and first picture of a video; neither where this phone cannot play it. */
function lookInto(path: string): Promise<Pick<PickedVideo, 'duration' | 'thumbTempFilePath'>> {
  return new Promise((resolve) => {
    const video = document.createElement('video')
    const giveUp = setTimeout(() => resolve({}), 3000)
    video.muted = true
    video.preload = 'auto'
    video.onerror = () => resolve({})
    video.onloadeddata = () => {
      clearTimeout(giveUp)
      const canvas = document.createElement('canvas')
      canvas.width = video.videoWidth
      canvas.height = video.videoHeight
      canvas.getContext('2d')?.drawImage(video, 0, 0)
      const duration = Number.isFinite(video.duration) ? video.duration : undefined
      canvas.toBlob(
        (picture) => resolve({ duration, thumbTempFilePath: picture ? URL.createObjectURL(picture) : undefined }),
        'image/jpeg',
      )
    }
    video.src = path
  })
}

/** Puts a picture among the user's own. A browser keeps it with what was downloaded. */
export async function saveToAlbum(path: string): Promise<void> {
  if (!simulatedPhone.permissions.album) throw new ChooserFailure('saveImageToPhotosAlbum:fail auth deny')
  const { type } = await (await fetch(path)).blob()
  const link = document.createElement('a')
  link.href = path
  link.download = `${Date.now()}.${type.split('/')[1]?.replace('jpeg', 'jpg') || 'jpg'}`
  link.click()
}
