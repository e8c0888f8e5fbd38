import { computed, reactive } from 'vue'
import { useFileAdding } from '../../composables/useFileAdding'
import { chooseImages, chooseVideo } from '../../services/media-choice'
import { getUploadErrorMessage } from '../../services/reply'
import { getUploadedUrl, findMovedFiles, uploadFileOnce } from '../../services/uploaded-files'
import { releaseFile, findCurrentPath } from '../../shell/files'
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

/** What explains a feedback, as part of its draft. */
export interface AttachmentDraft {
  /** Pictures on this phone, which are sent as soon as they are chosen. */
  pictures: string[]
  /** Films go out only with the feedback. */
  videos: { localPath: string; thumbPath: string }[]
  /** Where the backend had the pictures of an earlier version. */
  imageUrls?: string[]
}

export const noAttachments = (): AttachmentDraft => ({ pictures: [], videos: [] })

export function useAttachments(draft: AttachmentDraft) {
  draft.pictures.unshift(...(draft.imageUrls?.splice(0) ?? []))
  const sending = reactive(new Set<string>())
  const { pendingCount: coming, addFiles: keep } = useFileAdding()

  const items = computed<Attachment[]>(() => [
    ...draft.pictures.map((url) => ({ url, isSending: sending.has(url), isUnsent: !getUploadedUrl(url) })),
    ...draft.videos.map(({ localPath, thumbPath }) => ({ url: localPath, poster: thumbPath, isVideo: true })),
  ])

  async function upload(path: string): Promise<boolean> {
    sending.add(path)
    try {
      await uploadFileOnce(path)
      return true
    } catch (failure) {
      log('warn', 'pages/feedback', '上传图片', failure)
      showToast({ title: getUploadErrorMessage(failure, '部分文件上传失败') })
      return false
    } finally {
      sending.delete(path)
    }
  }

  async function addPictures(remaining: number) {
    const chosen: string[] = []
    await keep(await chooseImages({ count: remaining }), (path) => {
      sending.add(path)
      chosen.push(path)
      draft.pictures.push(path)
    })
    for (const path of chosen) if (draft.pictures.includes(path)) await upload(path)
  }
  async function addVideo() {
    const { tempFilePath, thumbTempFilePath } = await chooseVideo({ maxDuration: 60, maxSize: 30 })
    await keep([tempFilePath], (localPath) => draft.videos.push({ localPath, thumbPath: thumbTempFilePath }))
  }

  async function takeUp() {
    const { pictures, videos } = draft
    for (const video of videos) video.thumbPath = await findCurrentPath(video.thumbPath)
    const pathNow = await findMovedFiles([...pictures, ...videos.map(({ localPath }) => localPath)])
    pictures.splice(0, Infinity, ...pictures.map(pathNow).filter(Boolean))
    for (const video of videos) video.localPath = pathNow(video.localPath)
    videos.splice(0, Infinity, ...videos.filter(({ localPath }) => localPath))
    for (const path of [...pictures]) if (!getUploadedUrl(path)) await upload(path)
  }
  void takeUp()

  async function add() {
    const choice = await showActionSheet([
      { text: '上传图片', icon: 'ri:image-line' },
      { text: '上传视频', icon: 'ri:video-line' },
    ])
    if (choice < 0) return
    const remaining = MOST - items.value.length - coming.value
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
    const { pictures, videos } = draft
    releaseFile(items.value[index].url)
    if (index < pictures.length) pictures.splice(index, 1)
    else videos.splice(index - pictures.length, 1)
  }

  /** Sends what the backend still lacks: the addresses of all, or null when something did not get through. */
  async function finish() {
    const { pictures, videos } = draft
    for (const path of pictures) if (!getUploadedUrl(path) && !(await upload(path))) return null
    const videoUrls: string[] = []
    try {
      for (const { localPath } of videos) videoUrls.push(await uploadFileOnce(localPath))
      return { imageUrls: pictures.map(getUploadedUrl), videoUrls }
    } catch (failure) {
      log('warn', 'pages/feedback', '上传视频', failure)
      showToast({ title: getUploadErrorMessage(failure, '视频上传失败，请重试') })
      return null
    }
  }

  return {
    items,
    isUploading: computed(() => sending.size + coming.value > 0),
    add,
    remove,
    /** For a picture that did not get through. */
    sendAgain: (index: number) => upload(draft.pictures[index]),
    finish,
  }
}
export type Attachments = ReturnType<typeof useAttachments>
