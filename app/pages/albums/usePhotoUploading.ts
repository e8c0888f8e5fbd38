import { computed, watch } from 'vue'
import { createRepeatGuard } from '../../composables/repeat-guard'
import { DEFAULT_ALBUM } from '../../data/pets/album'
import {
  dailyLimitMessage,
  removeUploads,
  areUploadsPaused,
  queuePhotos,
  restoreUploads,
  sendPhotos,
  uploads,
  type PhotoUpload,
} from '../../data/pets/photo-uploads'
import { chooseImages } from '../../services/media-choice'
import { showActionSheet, showToast } from '../../shell/overlays'
import { log } from '../../shell/log'
import type { AlbumStore } from './useAlbumStore'

const MAX_PHOTOS = 9

/** Loads a picture into the browser's cache. Resolves even if that fails. */
function loadPicture(url: string): Promise<void> {
  const picture = new Image()
  picture.src = url
  return picture.decode().catch(() => {})
}

/** Uploads photos from the phone to the selected album, or to the default album if all albums are visible. */
export function usePhotoUploading(petId: string, { albums, getPhotoList, selectedAlbum }: AlbumStore) {
  const petUploads = computed(() => uploads.filter((upload) => String(upload.petId) === petId))
  const isUploading = computed(() => petUploads.value.some(({ state }) => state === 'waiting' || state === 'saving'))
  const finishedUploads = computed(() => petUploads.value.filter(({ state }) => state === 'done'))

  /** Loads the albums again, so that they contain the uploaded photos. */
  async function showPhotosInAlbums(photos: PhotoUpload[]) {
    // Loads the pictures first. Otherwise they would flicker when the album shows the backend's picture instead of the
    // local file.
    await Promise.all(photos.map(({ photoUrl }) => loadPicture(photoUrl!)))
    const lists = [...new Set(photos.map(({ albumId }) => getPhotoList(albumId!)))]
    // An album that was created for the upload has no photo list yet. Loads the list of albums instead.
    for (const list of lists) void (list ?? albums).refresh()
  }
  watch(() => (isUploading.value ? [] : finishedUploads.value), showPhotosInAlbums, { immediate: true })
  // Uploads stay visible until the album contains their photos, because loading the album can fail.
  const isInAlbum = ({ albumId, photoId }: PhotoUpload) =>
    getPhotoList(albumId!)?.items.value.some(({ id }) => id === photoId)
  watch(
    () => finishedUploads.value.filter(isInAlbum),
    (visibleUploads) => visibleUploads.length && removeUploads(visibleUploads),
    { immediate: true },
  )

  /** Sends all waiting photos and shows how many were uploaded. If `albumName` is given, the message contains it. */
  async function sendPhotosAndShowResult(albumName?: string) {
    const count = await sendPhotos()
    if (!count) return
    const { done, failed } = count
    const successText = `成功上传 ${done} 张照片${albumName ? `到${albumName}` : ''}`
    // The page shows this message permanently, because the limit applies for hours.
    if (dailyLimitMessage.value) return
    if (areUploadsPaused.value) showToast({ type: 'info', simple: true, title: '连不上，稍后自动上传' })
    else if (done) showToast({ type: 'success', simple: true, title: successText })
    else if (failed) showToast({ type: 'error', simple: true, title: '上传失败' })
    if (done && failed) {
      const showFailureCount = () => showToast({ type: 'warning', simple: true, title: `${failed} 张照片上传失败` })
      setTimeout(showFailureCount, 1500)
    }
  }

  const tapGuard = createRepeatGuard()
  /** Lets the user choose photos, and uploads them. */
  async function chooseAndUploadPhotos() {
    if (!tapGuard.acceptTap()) return
    // The user has already seen an error message.
    const paths = await chooseImages({ count: MAX_PHOTOS }).catch((error) =>
      log('warn', 'pages/albums', '选择图片失败:', error),
    )
    if (!paths) return
    const album = selectedAlbum.value
    await queuePhotos(paths, Number(petId), album?.id)
    // If all albums are visible, the new photos may be far down, so the message names their album.
    await sendPhotosAndShowResult(album ? undefined : DEFAULT_ALBUM)
  }

  /** Asks the user what to do with a photo that could not be uploaded. */
  async function askAboutFailedUpload(upload: PhotoUpload) {
    const isStuck = upload.state === 'failed' || (upload.state === 'waiting' && areUploadsPaused.value)
    if (!isStuck) return
    const selectedIndex = await showActionSheet([
      { text: '重新上传', icon: 'ri:upload-2-line' },
      { text: '不再上传', icon: 'ri:delete-bin-line', danger: true },
    ])
    if (selectedIndex === 1) removeUploads([upload])
    if (selectedIndex !== 0) return
    for (const petUpload of petUploads.value) if (petUpload.state === 'failed') petUpload.state = 'waiting'
    await sendPhotosAndShowResult()
  }

  return {
    /** The uploads to the selected album, or to all albums. */
    pendingUploads: computed(() =>
      petUploads.value.filter(({ albumId }) => !selectedAlbum.value || albumId === selectedAlbum.value.id),
    ),
    progressText: computed(() => {
      const acceptedUploads = petUploads.value.filter(({ state }) => state !== 'failed')
      if (!isUploading.value) return ''
      if (areUploadsPaused.value) return `${acceptedUploads.length - finishedUploads.value.length} 张等待上传`
      return `上传中 ${finishedUploads.value.length + 1}/${acceptedUploads.length}`
    }),
    isPaused: areUploadsPaused,
    /** Says that the daily limit is reached, if photos are waiting because of it. Otherwise empty. */
    limitMessage: computed(() => (isUploading.value ? dailyLimitMessage.value : '')),
    resumeUploads: restoreUploads,
    chooseAndUploadPhotos,
    askAboutFailedUpload,
  }
}
