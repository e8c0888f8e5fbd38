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
import type { Albums } from './useAlbums'

const MOST = 9

function loadPicture(url: string): Promise<void> {
  const picture = new Image()
  picture.src = url
  return picture.decode().catch(() => {})
}

/** Brings photos from the phone into the album on show; into the default one while all are. */
export function useUploading(petId: string, { albums, photosIn, selected }: Albums) {
  const ofPet = computed(() => uploads.filter((one) => String(one.petId) === petId))
  const isUnderWay = computed(() => ofPet.value.some(({ state }) => state === 'waiting' || state === 'saving'))
  const arrived = computed(() => ofPet.value.filter(({ state }) => state === 'done'))

  async function showInAlbums(photos: PhotoUpload[]) {
    // In the album they come from the backend; none is to blink.
    await Promise.all(photos.map(({ photoUrl }) => loadPicture(photoUrl!)))
    const lists = [...new Set(photos.map(({ albumId }) => photosIn(albumId!)))]
    // An album that was made for them is not known here yet.
    for (const list of lists) void (list ?? albums).refresh()
  }
  watch(() => (isUnderWay.value ? [] : arrived.value), showInAlbums, { immediate: true })
  // The network may fail just then: they stay in sight until the album itself shows them.
  const isInAlbum = ({ albumId, photoId }: PhotoUpload) =>
    photosIn(albumId!)?.items.value.some(({ id }) => id === photoId)
  watch(
    () => arrived.value.filter(isInAlbum),
    (shown) => shown.length && removeUploads(shown),
    { immediate: true },
  )

  /** `where` the photos go, as it is to be told. */
  async function send(where = '') {
    const count = await sendPhotos()
    if (!count) return
    const { done, failed } = count
    // The page says by itself what holds for hours.
    if (dailyLimitMessage.value) return
    if (areUploadsPaused.value) showToast({ type: 'info', simple: true, title: '连不上，稍后自动上传' })
    else if (done) showToast({ type: 'success', simple: true, title: `成功上传 ${done} 张照片${where}` })
    else if (failed) showToast({ type: 'error', simple: true, title: '上传失败' })
    if (done && failed) {
      const tell = () => showToast({ type: 'warning', simple: true, title: `${failed} 张照片上传失败` })
      setTimeout(tell, 1500)
    }
  }

  const guard = createRepeatGuard()
  async function upload() {
    if (!guard.acceptTap()) return
    // The user has read why by then.
    const paths = await chooseImages({ count: MOST }).catch((failure) =>
      log('warn', 'pages/albums', '选择图片失败:', failure),
    )
    if (!paths) return
    const album = selected.value
    await queuePhotos(paths, Number(petId), album?.id)
    // Among all photos the new ones are far down.
    await send(album ? '' : `到${DEFAULT_ALBUM}`)
  }

  /** What to do with a photo that did not arrive. */
  async function decide(upload: PhotoUpload) {
    const isStuck = upload.state === 'failed' || (upload.state === 'waiting' && areUploadsPaused.value)
    if (!isStuck) return
    const choice = await showActionSheet([
      { text: '重新上传', icon: 'ri:upload-2-line' },
      { text: '不再上传', icon: 'ri:delete-bin-line', danger: true },
    ])
    if (choice === 1) removeUploads([upload])
    if (choice !== 0) return
    for (const one of ofPet.value) if (one.state === 'failed') one.state = 'waiting'
    await send()
  }

  return {
    /** Those that belong to what is on show. */
    pending: computed(() => ofPet.value.filter(({ albumId }) => !selected.value || albumId === selected.value.id)),
    progress: computed(() => {
      const wanted = ofPet.value.filter(({ state }) => state !== 'failed')
      if (!isUnderWay.value) return ''
      if (areUploadsPaused.value) return `${wanted.length - arrived.value.length} 张等待上传`
      return `上传中 ${arrived.value.length + 1}/${wanted.length}`
    }),
    isHeldUp: areUploadsPaused,
    /** Why the rest has to wait for tomorrow. */
    rest: computed(() => (isUnderWay.value ? dailyLimitMessage.value : '')),
    resume: restoreUploads,
    upload,
    decide,
  }
}
