import { computed, watch } from 'vue'
import { attempt } from '../../composables/attempt'
import { createRepeatGuard } from '../../composables/repeat-guard'
import { createAlbum, DEFAULT_ALBUM, newIdIn } from '../../data/pets/album'
import { chooseImages } from '../../services/media-choice'
import { showActionSheet, showToast } from '../../shell/overlays'
import { log } from '../../shell/log'
import { forgetUploads, queuePhotos, resumeUploads, sendPhotos, uploads, type PhotoUpload } from './uploads'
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
  const isUnderWay = computed(() => ofPet.value.some(({ state }) => state === 'waiting'))
  const arrived = computed(() => ofPet.value.filter(({ state }) => state === 'done'))

  async function showInAlbums(photos: PhotoUpload[]) {
    // In the album they come from the backend; none is to blink.
    await Promise.all(photos.map(({ photoUrl }) => loadPicture(photoUrl!)))
    for (const id of new Set(photos.map(({ albumId }) => albumId))) void photosIn(id!)?.refresh()
  }
  watch(() => (isUnderWay.value ? [] : arrived.value), showInAlbums, { immediate: true })
  // The network may fail just then: they stay in sight until the album itself shows them.
  const isInAlbum = ({ albumId, photoId }: PhotoUpload) =>
    photosIn(albumId!)?.items.value.some(({ id }) => id === photoId)
  watch(
    () => arrived.value.filter(isInAlbum),
    (shown) => shown.length && forgetUploads(shown),
    { immediate: true },
  )

  /** Photos taken while all albums are on show have none yet; others have lost theirs. */
  async function findAlbums() {
    const isHomeless = ({ state, albumId }: PhotoUpload) =>
      state === 'waiting' && !albums.items.value.some(({ id }) => id === albumId)
    const homeless = ofPet.value.filter(isHomeless)
    if (!homeless.length) return
    const albumId = await defaultAlbum()
    for (const one of homeless) Object.assign(one, albumId ? { albumId } : { state: 'failed' })
  }

  async function send() {
    await findAlbums()
    const count = await sendPhotos()
    if (!count) return
    const { done, failed } = count
    if (done) showToast({ type: 'success', simple: true, title: `成功上传 ${done} 张照片` })
    else if (failed) showToast({ type: 'error', simple: true, title: '上传失败' })
    if (done && failed) {
      const tell = () => showToast({ type: 'warning', simple: true, title: `${failed} 张照片上传失败` })
      setTimeout(tell, 1500)
    }
  }

  async function defaultAlbum(): Promise<number | undefined> {
    const known = albums.items.value.find(({ title, isAuto }) => title === DEFAULT_ALBUM && !isAuto)
    if (known) return known.id
    let id: number | undefined
    const create = async () => {
      const reply = await createAlbum(petId, DEFAULT_ALBUM, '自动创建的默认相册')
      id = newIdIn(reply)
      return reply
    }
    if (await attempt(create, { loading: '创建相册中...', failed: '创建相册失败' })) await albums.refresh()
    return id
  }

  const guard = createRepeatGuard()
  async function upload() {
    if (!guard.pass()) return
    // The user has read why by then.
    const paths = await chooseImages({ count: MOST }).catch((failure) =>
      log('warn', 'pages/albums', '选择图片失败:', failure),
    )
    if (!paths) return
    await queuePhotos(paths, Number(petId), selected.value?.id)
    await send()
  }

  /** What to do with a photo that did not arrive. */
  async function decide(upload: PhotoUpload) {
    if (upload.state !== 'failed') return
    const choice = await showActionSheet(['重新上传', '不再上传'])
    if (choice === 1) forgetUploads([upload])
    if (choice !== 0) return
    for (const one of ofPet.value) if (one.state === 'failed') one.state = 'waiting'
    await send()
  }

  return {
    /** Those that belong to what is on show. */
    pending: computed(() => ofPet.value.filter(({ albumId }) => !selected.value || albumId === selected.value.id)),
    progress: computed(() => {
      const wanted = ofPet.value.filter(({ state }) => state !== 'failed')
      return isUnderWay.value ? `上传中 ${arrived.value.length + 1}/${wanted.length}` : ''
    }),
    resume: resumeUploads,
    upload,
    decide,
  }
}
