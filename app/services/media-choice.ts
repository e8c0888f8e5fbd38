import { removeLocalFile } from '../shell/files'
import { askUser, showActionSheet, showToast } from '../shell/overlays'
import {
  chooseImage,
  chooseVideo as pickVideo,
  isVideoFile,
  isPictureFile,
  type MediaSource,
  type PickedVideo,
} from '../shell/media'
import { openAppSettings } from '../shell/permissions'
import { systemInfo } from '../shell/system'

const MB = 1024 * 1024
const BOTH_SOURCES: MediaSource[] = ['album', 'camera']
const getPositiveOr = <T>(limit: number | undefined, fallback: T) => (limit && limit > 0 ? limit : fallback)

/** Returns the extension of a file name or path in lower case, without the dot, or "". */
export function getFileExtension(name: unknown): string {
  if (typeof name !== 'string') return ''
  // Some phones use a full-width dot in file names.
  const [path] = name.trim().replaceAll('．', '.').split(/[?#]/)
  const pieces = path.split('/').at(-1)!.split('.')
  return pieces.length > 1 ? pieces.at(-1)!.toLowerCase() : ''
}

export const hasAllowedExtension = (name: unknown, extensions: string[]): boolean =>
  extensions.includes(getFileExtension(name))

interface FileToCheck {
  name?: string
  path: string
  size?: number
}

/** Checks the extension and the size of a file. `maxSize` is in MB. */
export function validateUploadFile(file: FileToCheck, extensions: string[], maxSize?: number) {
  const isFormatErr = !hasAllowedExtension(file.name?.trim() || file.path, extensions)
  const isSizeErr = !!maxSize && (file.size ?? 0) > maxSize * MB
  return { valid: !isFormatErr && !isSizeErr, isFormatErr, isSizeErr }
}

/**
 * Opens a picker for photos or videos. If the user cancels, the promise never settles, so callers need no code for
 * that. If the app has no permission, offers to open the phone's settings, and rejects.
 */
async function pickMediaOrOfferSettings<T>(
  openPicker: () => Promise<T>,
  dialogTitle: string,
  dialogText: string,
): Promise<T> {
  try {
    return await openPicker()
  } catch (failure) {
    const { errMsg, message, code } = failure as { errMsg?: string; message?: string; code?: number }
    const text = errMsg || message || ''
    if (/cancel|取消/.test(text) || (code === 0 && /choose(Image|Media|Video):fail/.test(text))) {
      return new Promise(() => {})
    }
    if (!/权限|auth|permission/i.test(text)) throw failure
    if (['android', 'ios'].includes(systemInfo().platform)) {
      void askUser({ title: dialogTitle, content: dialogText, confirmText: '去设置' }).then(
        (confirmed) => confirmed && openAppSettings(),
      )
    }
    throw new Error(dialogTitle, { cause: failure })
  }
}

/** Asks the user to choose between camera and album. Returns null if they cancel. */
export async function askForMediaSource(cameraLabel = '拍照'): Promise<MediaSource | null> {
  const choice = await showActionSheet([
    { text: cameraLabel, icon: 'ri:camera-line' },
    { text: '从相册选择', icon: 'ri:image-line' },
  ])
  return choice < 0 ? null : choice ? 'album' : 'camera'
}

export interface ImageChoice {
  count?: number
  sizeType?: string[]
  sourceType?: MediaSource[]
  /** In lower case, without the dot. */
  allowedExtensions?: string[]
  /** Limit for each picture, in MB. */
  maxSize?: number
  /** Whether to show a toast with the number of pictures that were left out. */
  showTip?: boolean
  /** Whether to leave out invalid pictures. If false, one invalid picture makes the whole selection fail. */
  continueOnError?: boolean
}

/** Lets the user choose pictures, and returns the local paths of those that are valid. */
export async function chooseImages(options: ImageChoice = {}): Promise<string[]> {
  const { count = 1, sizeType = ['compressed'], sourceType = BOTH_SOURCES } = options
  const { allowedExtensions = ['jpg', 'jpeg', 'png', 'heic'], showTip = true, continueOnError = true } = options
  const extensions = allowedExtensions.length ? allowedExtensions : ['jpg', 'jpeg', 'png']
  const maxSize = getPositiveOr(options.maxSize, undefined)
  const extensionsText = extensions.join('/')

  const { tempFiles, excessCount } = await pickMediaOrOfferSettings(
    () => chooseImage({ count, sizeType, sourceType }),
    '需要相册权限',
    '请在设置中开启相册访问权限',
  )
  if (!tempFiles.length) throw new Error('未选择任何图片')

  let badFormats = 0
  let badSizes = 0
  const validFiles = tempFiles.filter((file) => {
    const { isFormatErr, isSizeErr } = validateUploadFile(file, extensions, maxSize)
    // Some albums return names without an extension. The backend checks the type of these files itself.
    const isBadFormat = isFormatErr && !!(getFileExtension(file.name) || getFileExtension(file.path))
    if (isBadFormat) badFormats++
    if (isSizeErr) badSizes++
    return !isBadFormat && !isSizeErr
  })
  const arePictures = await Promise.all(validFiles.map(({ path }) => isPictureFile(path)))
  const readable = validFiles.filter((_, place) => arePictures[place])
  const brokenFiles = validFiles.filter((_, place) => !arePictures[place])
  for (const { path } of brokenFiles) removeLocalFile(path)
  const invalidCount = badFormats + badSizes
  let tip = ''
  let errorMessage = ''
  if (badFormats && badSizes) {
    tip = `已过滤${invalidCount}张（格式${badFormats}张、大小${badSizes}张）`
    errorMessage = `图片格式或大小不符合要求（支持 ${extensionsText}，≤${maxSize}MB）`
  } else if (badSizes) {
    tip = `已过滤${invalidCount}张，单图不超过${maxSize}MB`
    errorMessage = `图片大小不能超过 ${maxSize}MB`
  } else if (badFormats) {
    tip = `已过滤${invalidCount}张，仅支持 ${extensionsText}`
    errorMessage = `仅支持 ${extensionsText} 格式图片`
  }
  const brokenPositions = brokenFiles.map((file) => tempFiles.indexOf(file) + 1)
  const allBrokenMessage = '图片打不开，可能已损坏，请换一张'
  const brokenTip = readable.length ? `第${brokenPositions.join('、')}张打不开，可能已损坏，未添加` : allBrokenMessage
  const tooManyTip = excessCount && `最多选择${count}张，多选的${excessCount}张未添加`
  const title = [tip, brokenFiles.length && brokenTip, tooManyTip].filter(Boolean).join('；')
  if (title && showTip) showToast({ title, duration: 2000 })
  if (!validFiles.length) throw new Error(errorMessage)
  if (!readable.length) throw new Error(allBrokenMessage)
  if ((invalidCount || brokenFiles.length) && !continueOnError) throw new Error('存在不符合要求的图片，请重新选择')
  return readable.map(({ path }) => path)
}

export interface VideoChoice {
  sourceType?: MediaSource[]
  /** Seconds. */
  maxDuration?: number
  /** MB. */
  maxSize?: number
  /** Whether to show a toast when the video is invalid. */
  showTip?: boolean
}

/** Lets the user choose a video. Rejects if it is too long, too large or damaged. */
export async function chooseVideo(options: VideoChoice = {}): Promise<Required<PickedVideo>> {
  const { sourceType = BOTH_SOURCES, showTip = true } = options
  const maxDuration = getPositiveOr(options.maxDuration, 60)
  const maxSize = getPositiveOr(options.maxSize, 30)

  const video = await pickMediaOrOfferSettings(
    () => pickVideo({ sourceType }),
    '需要相册/相机权限',
    '请在设置中开启相册或相机权限',
  )
  if (!video?.tempFilePath) throw new Error('未选择任何视频')
  const { tempFilePath, thumbTempFilePath = '', duration = 0, size = 0 } = video

  let errorMessage = ''
  if (!(await isVideoFile(tempFilePath))) errorMessage = '视频打不开，可能已损坏，请换一个'
  else if (size > maxSize * MB) errorMessage = `视频大小不能超过 ${maxSize}MB`
  else if (duration > maxDuration) errorMessage = `视频时长不能超过 ${maxDuration}秒`
  if (errorMessage) {
    if (showTip) showToast({ title: errorMessage, duration: 2000 })
    throw new Error(errorMessage)
  }
  return { tempFilePath, thumbTempFilePath, duration, size }
}
