import { computed, reactive } from 'vue'
import { useFileKeeping } from '../../composables/useFileKeeping'
import { chooseImages, chooseVideo, findLost } from '../../services/media-choice'
import { uploadFile } from '../../services/upload'
import { isThere, releaseFile, savedPath } from '../../shell/files'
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
  /** Where the backend keeps the pictures that it has. */
  imageUrls: string[]
  /** Pictures on this phone. They stay until the feedback is sent: the backend keeps none for days that is in none. */
  pictures: string[]
  videos: { localPath: string; thumbPath: string; url?: string }[]
}

export const noAttachments = (): AttachmentDraft => ({ imageUrls: [], pictures: [], videos: [] })

/** Pictures are uploaded as soon as they are chosen; films only with the feedback. */
export function useAttachments(draft: AttachmentDraft) {
  const { imageUrls, pictures, videos } = draft
  const sending = reactive(new Set<string>())
  const { coming, keep } = useFileKeeping()
  /** Where the backend has those pictures, by their paths. */
  const sent = reactive(new Map<string, string>())
  /** What was uploaded is still on the phone: it need not come back from there. */
  const localPaths = new Map<string, string>()

  const items = computed<Attachment[]>(() => [
    ...imageUrls.map((url) => ({ url: localPaths.get(url) ?? url })),
    ...pictures.map((path) => ({ url: path, isSending: sending.has(path), isUnsent: !sent.has(path) })),
    ...videos.map(({ localPath, thumbPath }) => ({ url: localPath, poster: thumbPath, isVideo: true })),
  ])

  function replace(path: string) {
    const url = sent.get(path)!
    localPaths.set(url, path)
    pictures.splice(pictures.indexOf(path), 1)
    imageUrls.push(url)
  }

  async function upload(path: string): Promise<boolean> {
    sending.add(path)
    try {
      sent.set(path, await uploadFile({ filePath: path }))
      // A phone that cannot put files away would lose this one before the backend does. The user may have taken it out.
      if (!path.startsWith(savedPath) && pictures.includes(path)) replace(path)
      return true
    } catch (failure) {
      log('warn', 'pages/feedback', '上传图片', failure)
      showToast({ title: '部分文件上传失败' })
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
      pictures.push(path)
    })
    for (const path of chosen) if (pictures.includes(path)) await upload(path)
  }
  async function addVideo() {
    const { tempFilePath, thumbTempFilePath } = await chooseVideo({ maxDuration: 60, maxSize: 30 })
    await keep([tempFilePath], (localPath) => videos.push({ localPath, thumbPath: thumbTempFilePath }))
  }

  async function takeUp() {
    for (const video of videos) if (!(await isThere(video.thumbPath))) video.thumbPath = ''
    const lost = await findLost([...pictures, ...videos.map(({ localPath }) => localPath)])
    for (const path of lost) remove(items.value.findIndex(({ url }) => url === path))
    for (const path of [...pictures]) if (pictures.includes(path)) await upload(path)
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
    releaseFile(items.value[index].url)
    for (const list of [imageUrls, pictures, videos]) {
      if (index < list.length) return void list.splice(index, 1)
      index -= list.length
    }
  }

  /** Sends what the backend still lacks: the addresses of the films, or null when something did not get through. */
  async function finish(): Promise<string[] | null> {
    for (const path of [...pictures]) if (!sent.has(path) && !(await upload(path))) return null
    for (const path of [...pictures]) replace(path)
    try {
      for (const video of videos) video.url ??= await uploadFile({ filePath: video.localPath })
      return videos.map(({ url }) => url!)
    } catch (failure) {
      log('warn', 'pages/feedback', '上传视频', failure)
      showToast({ title: '视频上传失败，请重试' })
      return null
    }
  }

  return {
    items,
    isUploading: computed(() => sending.size + coming.value > 0),
    add,
    remove,
    /** For a picture that did not get through. */
    sendAgain: (index: number) => upload(pictures[index - imageUrls.length]),
    finish,
    /** The feedback is sent: the phone needs its files no longer. */
    release: () => items.value.forEach(({ url }) => releaseFile(url)),
  }
}
export type Attachments = ReturnType<typeof useAttachments>
