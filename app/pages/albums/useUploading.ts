import { computed, watch, type Ref } from 'vue'
import { attempt } from '../../composables/attempt'
import { createAlbum, DEFAULT_ALBUM, newIdIn } from '../../data/album'
import { chooseImages } from '../../services/media-choice'
import { messageOf } from '../../services/reply'
import { showActionSheet, showToast } from '../../shell/feedback'
import { forgetUploads, queuePhotos, resumeUploads, sendPhotos, uploads, type PhotoUpload } from './uploads'
import type { Albums } from './useAlbums'

const MOST = 9

/** Brings photos from the phone into the album on show; into the default one while all are. */
export function useUploading(petId: Ref<string>, { albums, photosIn, selectedId }: Albums) {
  const ofPet = computed(() => uploads.filter((one) => String(one.petId) === petId.value))
  const isUnderWay = computed(() => ofPet.value.some(({ state }) => state === 'waiting'))
  const arrived = computed(() => ofPet.value.filter(({ state }) => state === 'done'))

  const changedAlbums = () => (isUnderWay.value ? [] : [...new Set(arrived.value.map(({ albumId }) => albumId))])
  watch(changedAlbums, (ids) => ids.forEach((id) => void photosIn(id)?.refresh()), { immediate: true })
  // The network may fail just then: they stay in sight until the album itself shows them.
  const isInAlbum = ({ albumId, photoId }: PhotoUpload) =>
    photosIn(albumId)?.items.value.some(({ id }) => id === photoId)
  watch(
    () => arrived.value.filter(isInAlbum),
    (shown) => shown.length && forgetUploads(shown),
    { immediate: true },
  )

  async function send() {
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
      const reply = await createAlbum(petId.value, DEFAULT_ALBUM, '自动创建的默认相册')
      id = newIdIn(reply)
      return reply
    }
    if (await attempt(create, { loading: '创建相册中...', failed: '创建相册失败' })) await albums.refresh()
    return id
  }

  async function upload() {
    let paths: string[]
    try {
      paths = await chooseImages({ count: MOST })
    } catch (failure) {
      return showToast({ title: messageOf(failure, '选择图片失败'), duration: 2000 })
    }
    const albumId = selectedId.value ?? (await defaultAlbum())
    if (!albumId) return
    await queuePhotos(paths, Number(petId.value), albumId)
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
    pending: computed(() => ofPet.value.filter(({ albumId }) => !selectedId.value || albumId === selectedId.value)),
    progress: computed(() => {
      const wanted = ofPet.value.filter(({ state }) => state !== 'failed')
      return isUnderWay.value ? `上传中 ${arrived.value.length + 1}/${wanted.length}` : ''
    }),
    resume: resumeUploads,
    upload,
    decide,
  }
}
