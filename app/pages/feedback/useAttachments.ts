import { computed, reactive } from 'vue'
import { chooseImages, chooseVideo } from '../../services/media-choice'
import { uploadFile } from '../../services/upload'
import { showActionSheet, showToast } from '../../shell/overlays'
import { log } from '../../shell/log'

export const MOST = 6

/** A picture or film as the user sees it. */
export interface Attachment {
  url: string
  isVideo?: boolean
  /** Shown while the film rests; without it, its first picture. */
  poster?: string
  /** The backend does not have it yet. */
  isUnsent?: boolean
  isSending?: boolean
}

/** A picture that the backend does not have yet. */
interface Picture {
  path: string
  isSending: boolean
}
interface Video {
  localPath: string
  thumbPath: string
}

/**
 * Pictures and films that explain a feedback. Pictures are uploaded as soon as they are chosen, and their addresses
 * stand in `imageUrls`; films only with the feedback.
 */
export function useAttachments(imageUrls: string[]) {
  const pictures = reactive<Picture[]>([])
  const localVideos = reactive<Video[]>([])
  /** What was uploaded is still on the phone: it need not come back from there. */
  const localPaths = new Map<string, string>()

  const items = computed<Attachment[]>(() => [
    ...imageUrls.map((url) => ({ url: localPaths.get(url) ?? url })),
    ...pictures.map(({ path, isSending }) => ({ url: path, isSending, isUnsent: true })),
    ...localVideos.map(({ localPath, thumbPath }) => ({ url: localPath, poster: thumbPath, isVideo: true })),
  ])
  const isUploading = computed(() => pictures.some(({ isSending }) => isSending))

  async function upload(picture: Picture): Promise<boolean> {
    picture.isSending = true
    try {
      const url = await uploadFile({ filePath: picture.path })
      localPaths.set(url, picture.path)
      // The user may have taken it out meanwhile.
      if (pictures.includes(picture)) {
        pictures.splice(pictures.indexOf(picture), 1)
        imageUrls.push(url)
      }
      return true
    } catch (failure) {
      log('warn', 'pages/feedback', '上传图片', failure)
      showToast({ title: '部分文件上传失败' })
      return false
    } finally {
      picture.isSending = false
    }
  }

  async function addPictures(remaining: number) {
    const paths = await chooseImages({ count: remaining })
    const chosen = paths.map((path) => reactive({ path, isSending: true }))
    pictures.push(...chosen)
    for (const picture of chosen) if (pictures.includes(picture)) await upload(picture)
  }
  async function addVideo() {
    const { tempFilePath, thumbTempFilePath } = await chooseVideo({ maxDuration: 60, maxSize: 30 })
    localVideos.push({ localPath: tempFilePath, thumbPath: thumbTempFilePath })
  }

  async function add() {
    const choice = await showActionSheet(['上传图片', '上传视频'])
    if (choice < 0) return
    const remaining = MOST - items.value.length
    if (remaining <= 0) return showToast({ title: '最多只能上传6个文件' })
    try {
      await (choice === 0 ? addPictures(remaining) : addVideo())
    } catch (failure) {
      // The chooser has told the user.
      log('info', 'pages/feedback', failure)
    }
  }

  /** Takes out one of the items. */
  function remove(index: number) {
    for (const list of [imageUrls, pictures, localVideos]) {
      if (index < list.length) return void list.splice(index, 1)
      index -= list.length
    }
  }

  /** Sends what the backend still lacks: the addresses of the films, or null when something did not get through. */
  async function finish(): Promise<string[] | null> {
    for (const picture of [...pictures]) if (!(await upload(picture))) return null
    try {
      const urls: string[] = []
      for (const { localPath } of localVideos) urls.push(await uploadFile({ filePath: localPath }))
      return urls
    } catch (failure) {
      log('warn', 'pages/feedback', '上传视频', failure)
      showToast({ title: '视频上传失败，请重试' })
      return null
    }
  }

  return {
    items,
    isUploading,
    add,
    remove,
    /** For a picture that did not get through. */
    sendAgain: (index: number) => upload(pictures[index - imageUrls.length]),
    finish,
  }
}
export type Attachments = ReturnType<typeof useAttachments>
