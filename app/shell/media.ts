import { createTempPath, readFile } from './files'
import { isAvif, isHeic, decodeHeic } from './heic'
import { simulatedPhone } from './simulated-phone'

export type MediaSource = 'album' | 'camera'

export interface PickedFile {
  path: string
  /** Bytes. */
  size: number
  name?: string
}

/** Thrown when the user cancels a choice of files or has not given permission. `errMsg` says which. */
export class ChooserFailure extends Error {
  constructor(
    readonly errMsg: string,
    readonly code?: number,
  ) {
    super(errMsg)
  }
}

/** Lets the user choose files, or take a photo or video if the camera is the only source. */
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
    // iOS reports no files if the input is not part of the document.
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

/** Length of the longer side of a compressed picture, in px. */
const MAX_SIDE = 2048
/** Smaller pictures are not compressed. */
const MAX_UNCOMPRESSED_BYTES = 1024 * 1024

/** Decodes a picture, so that it can be drawn on a canvas. Rejects if the format is unknown. */
export async function decodePicture(file: Blob): Promise<ImageBitmap> {
  try {
    return await createImageBitmap(file)
  } catch (error) {
    if (await isHeic(file)) return decodeHeic(file)
    throw error
  }
}

/**
 * Makes a large picture smaller for slow networks. HEIC and AVIF pictures become JPEG files, because not all browsers
 * can show them. A picture that cannot be decoded stays as it is.
 */
export async function compressPicture(file: Blob): Promise<Blob> {
  const isHeicOrAvif = (await isHeic(file)) || (await isAvif(file))
  if (!isHeicOrAvif && (file.size <= MAX_UNCOMPRESSED_BYTES || !/jpe?g|png|webp/.test(file.type))) return file
  try {
    const picture = await decodePicture(file)
    const scale = Math.min(1, MAX_SIDE / Math.max(picture.width, picture.height))
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(picture.width * scale)
    canvas.height = Math.round(picture.height * scale)
    const type = file.type === 'image/png' ? 'image/png' : 'image/jpeg'
    const context = canvas.getContext('2d')!
    // JPEG files have no transparency. Without a white background, transparent parts would become black.
    if (type === 'image/jpeg') {
      context.fillStyle = 'white'
      context.fillRect(0, 0, canvas.width, canvas.height)
    }
    context.drawImage(picture, 0, 0, canvas.width, canvas.height)
    const smaller = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.85))
    picture.close()
    return smaller && (isHeicOrAvif || smaller.size < file.size) ? smaller : file
  } catch {
    return file
  }
}

/** Whether the browser can show a file as a picture. */
function canShowPicture(file: Blob): Promise<boolean> {
  const picture = new Image()
  const canShow = new Promise<boolean>((resolve) => {
    picture.onload = () => resolve(true)
    picture.onerror = () => resolve(false)
  })
  picture.src = URL.createObjectURL(file)
  return canShow.finally(() => URL.revokeObjectURL(picture.src))
}

/** The first part of a file is enough to check it. Old phones need a second to open a whole photo. */
const PREVIEW_BYTES = 256 * 1024

/** Whether a file on this phone is a valid picture. */
export async function isPictureFile(path: string): Promise<boolean> {
  const file = await readFile(path)
  return (await canShowPicture(file.slice(0, PREVIEW_BYTES))) || (await isHeic(file)) || canShowPicture(file)
}

export interface ChooseImageOptions {
  count: number
  sizeType: string[]
  sourceType: MediaSource[]
}

export interface PickedImages {
  tempFilePaths: string[]
  tempFiles: PickedFile[]
  /** Number of pictures that were ignored, because browsers let the user choose more than `count`. */
  excessCount: number
}

/**
 * Lets the user choose pictures and returns them uncompressed. They are compressed when they are sent. Compressing them
 * here would take many seconds, and they would be lost if the app was closed in that time.
 */
export async function chooseImage(options: ChooseImageOptions): Promise<PickedImages> {
  const picked = await pickFiles('image/*', options.sourceType, options.count > 1, 'chooseImage')
  const files = picked.slice(0, options.count)
  const tempFiles = files.map((file) => ({ path: createTempPath(file), size: file.size, name: file.name }))
  return { tempFilePaths: tempFiles.map(({ path }) => path), tempFiles, excessCount: picked.length - files.length }
}

/**
 * Matches the first bytes of a video file in hexadecimal digits: MP4 and similar, WebM, AVI, OGG, FLV, MPEG and WMV.
 */
const VIDEO_SIGNATURE =
  /^(.{8}(66747970|6d6f6f76|6d646174|77696465|66726565|736b6970)|1a45dfa3|52494646|4f676753|464c56|000001b[3a]|3026b275)/

/** Whether a file begins like a video. It may be in a format that only other devices can play. */
export async function isVideoFile(path: string): Promise<boolean> {
  const firstBytes = new Uint8Array(await (await readFile(path)).slice(0, 8).arrayBuffer())
  return VIDEO_SIGNATURE.test([...firstBytes].map((byte) => byte.toString(16).padStart(2, '0')).join(''))
}

export interface PickedVideo {
  tempFilePath: string
  thumbTempFilePath?: string
  /** Seconds. */
  duration?: number
  /** Bytes. */
  size?: number
}

/** Lets the user choose a video. Returns undefined if the browser reports no file. */
export async function chooseVideo(options: { sourceType: MediaSource[] }): Promise<PickedVideo | undefined> {
  const [file] = await pickFiles('video/*', options.sourceType, false, 'chooseMedia')
  if (!file) return undefined
  const tempFilePath = createTempPath(file)
  return { tempFilePath, size: file.size, ...(await readVideoDetails(tempFilePath)) }
}

/**
 * Reads the length of a video and makes a picture of its first frame. Returns neither if the phone cannot play the
 * video.
 */
function readVideoDetails(path: string): Promise<Pick<PickedVideo, 'duration' | 'thumbTempFilePath'>> {
  return new Promise((resolve) => {
    const video = document.createElement('video')
    const timer = setTimeout(() => resolve({}), 3000)
    video.muted = true
    video.preload = 'auto'
    video.onerror = () => resolve({})
    video.onloadeddata = () => {
      clearTimeout(timer)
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

/** Saves a picture in the phone's album. A browser saves it as a download. */
export async function saveToAlbum(path: string): Promise<void> {
  if (!simulatedPhone.permissions.album) throw new ChooserFailure('saveImageToPhotosAlbum:fail auth deny')
  const { type } = await (await fetch(path)).blob()
  const link = document.createElement('a')
  link.href = path
  link.download = `${Date.now()}.${type.split('/')[1]?.replace('jpeg', 'jpg') || 'jpg'}`
  link.click()
}
