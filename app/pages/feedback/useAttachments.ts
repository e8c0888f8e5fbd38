import { computed, reactive } from 'vue'
import { useFileAdding } from '../../composables/useFileAdding'
import { chooseImages, chooseVideo } from '../../services/media-choice'
import { getUploadErrorMessage } from '../../services/reply'
import { getUploadedUrl, findCurrentPaths, uploadFileOnce } from '../../services/uploaded-files'
import { removeLocalFile, findCurrentFilePath } from '../../shell/files'
import { showActionSheet, showToast } from '../../shell/overlays'
import { log } from '../../shell/log'

export const MAX_ATTACHMENTS = 6

/** A picture or video in the form that the page shows. */
export interface Attachment {
  url: string
  isVideo?: boolean
  /** The picture that is shown before a video plays. If it is missing, the first picture of the video is shown. */
  poster?: string
  /** Whether the picture must still be uploaded. */
  isUnsent?: boolean
  isSending?: boolean
}

/** The pictures and videos of a feedback that the user is writing. They are stored as a part of its draft. */
export interface AttachmentDraft {
  /** Paths of pictures on this phone. They are uploaded as soon as the user has chosen them. */
  pictures: string[]
  /** Videos on this phone. They are only uploaded when the user sends the feedback. */
  videos: { localPath: string; thumbPath: string }[]
  /** URLs of uploaded pictures, in drafts of an older version of the app. */
  imageUrls?: string[]
}

export const createEmptyAttachments = (): AttachmentDraft => ({ pictures: [], videos: [] })

export function useAttachments(draft: AttachmentDraft) {
  draft.pictures.unshift(...(draft.imageUrls?.splice(0) ?? []))
  const sendingPaths = reactive(new Set<string>())
  const { pendingCount, addFiles } = useFileAdding()

  const items = computed<Attachment[]>(() => [
    ...draft.pictures.map((url) => ({ url, isSending: sendingPaths.has(url), isUnsent: !getUploadedUrl(url) })),
    ...draft.videos.map(({ localPath, thumbPath }) => ({ url: localPath, poster: thumbPath, isVideo: true })),
  ])

  async function uploadPicture(path: string): Promise<boolean> {
    sendingPaths.add(path)
    try {
      await uploadFileOnce(path)
      return true
    } catch (error) {
      log('warn', 'pages/feedback', '上传图片', error)
      showToast({ title: getUploadErrorMessage(error, '部分文件上传失败') })
      return false
    } finally {
      sendingPaths.delete(path)
    }
  }

  async function addPictures(maxCount: number) {
    const chosenPaths: string[] = []
    await addFiles(await chooseImages({ count: maxCount }), (path) => {
      sendingPaths.add(path)
      chosenPaths.push(path)
      draft.pictures.push(path)
    })
    for (const path of chosenPaths) if (draft.pictures.includes(path)) await uploadPicture(path)
  }
  async function addVideo() {
    const { tempFilePath, thumbTempFilePath } = await chooseVideo({ maxDuration: 60, maxSize: 30 })
    await addFiles([tempFilePath], (localPath) => draft.videos.push({ localPath, thumbPath: thumbTempFilePath }))
  }

  /**
   * Finds the files of a stored draft, whose paths may have changed, and uploads the pictures that are not uploaded
   * yet.
   */
  async function restoreDraftAttachments() {
    const { pictures, videos } = draft
    for (const video of videos) video.thumbPath = await findCurrentFilePath(video.thumbPath)
    const getCurrentPath = await findCurrentPaths([...pictures, ...videos.map(({ localPath }) => localPath)])
    pictures.splice(0, Infinity, ...pictures.map(getCurrentPath).filter(Boolean))
    for (const video of videos) video.localPath = getCurrentPath(video.localPath)
    videos.splice(0, Infinity, ...videos.filter(({ localPath }) => localPath))
    for (const path of [...pictures]) if (!getUploadedUrl(path)) await uploadPicture(path)
  }
  void restoreDraftAttachments()

  async function addAttachment() {
    const choice = await showActionSheet([
      { text: '上传图片', icon: 'ri:image-line' },
      { text: '上传视频', icon: 'ri:video-line' },
    ])
    if (choice < 0) return
    const maxCount = MAX_ATTACHMENTS - items.value.length - pendingCount.value
    if (maxCount <= 0) return showToast({ title: '最多只能上传6个文件' })
    try {
      await (choice === 0 ? addPictures(maxCount) : addVideo())
    } catch (error) {
      // The user has cancelled, or a toast has already shown the error.
      log('info', 'pages/feedback', error)
    }
  }

  /** Removes the picture or video at an index of `items`. */
  function removeAttachment(index: number) {
    const { pictures, videos } = draft
    removeLocalFile(items.value[index].url)
    if (index < pictures.length) pictures.splice(index, 1)
    else videos.splice(index - pictures.length, 1)
  }

  /**
   * Uploads everything that is not uploaded yet, and returns the URLs of all pictures and videos. If an upload fails,
   * shows a toast and returns null.
   */
  async function uploadAllFiles() {
    const { pictures, videos } = draft
    for (const path of pictures) if (!getUploadedUrl(path) && !(await uploadPicture(path))) return null
    const videoUrls: string[] = []
    try {
      for (const { localPath } of videos) videoUrls.push(await uploadFileOnce(localPath))
      return { imageUrls: pictures.map(getUploadedUrl), videoUrls }
    } catch (error) {
      log('warn', 'pages/feedback', '上传视频', error)
      showToast({ title: getUploadErrorMessage(error, '视频上传失败，请重试') })
      return null
    }
  }

  return {
    items,
    isUploading: computed(() => sendingPaths.size + pendingCount.value > 0),
    addAttachment,
    removeAttachment,
    /** Uploads a picture again after an error. */
    uploadPictureAgain: (index: number) => uploadPicture(draft.pictures[index]),
    uploadAllFiles,
  }
}
export type Attachments = ReturnType<typeof useAttachments>
