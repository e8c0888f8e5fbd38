import { computed, reactive, ref } from 'vue'
import { attempt } from '../../composables/attempt'
import { getSpace, updateSpace, type SpaceRecord } from '../../data/spaces/space'
import { chooseImages } from '../../services/media-choice'
import { messageOf } from '../../services/reply'
import { uploadFile } from '../../services/upload'
import { showToast, useAsk } from '../../shell/overlays'
import { releaseFile } from '../../shell/files'
import type { MediaSource } from '../../shell/media'
import { counted } from './counted'
import type { SpaceList } from './useSpaceList'

/** The sheet in which the owner changes a space's cover. */
export function useSpaceCover({ spaces, change, preview, endPreview }: SpaceList) {
  const ask = useAsk()
  const isOpen = ref(false)
  const spaceId = ref<number>()
  const space = computed(() => spaces.value.find(({ id }) => id === spaceId.value))
  /** Chosen pictures that the backend does not have yet, by space. One that did not get through can be sent again. */
  const pictures = reactive(new Map<number, { path: string; isSending: boolean }>())

  function openCoverSheet({ id }: SpaceRecord) {
    spaceId.value = id
    isOpen.value = true
  }
  const closeCoverSheet = () => void (isOpen.value = false)

  /** Name and category go along with every new cover; another phone may have changed them. */
  async function update(to: SpaceRecord, spaceImag: string) {
    const { id, name, catatoryId } = (await getSpace(to.id)).data ?? to
    return counted('修改空间封面', to, updateSpace({ id, name, catatoryId, spaceImag }))
  }

  async function uploadSpaceCover(source: MediaSource) {
    const target = space.value!
    try {
      const [picture] = await chooseImages({ sourceType: [source] })
      await send(target, picture)
    } catch (failure) {
      showToast({ title: messageOf(failure, '更新失败') })
    }
  }

  /** Takes its time on a slow network, and the user goes on meanwhile: also to another picture, which then counts. */
  async function send(target: SpaceRecord, path: string) {
    const { id } = target
    const isWanted = () => pictures.get(id)?.path === path
    pictures.set(id, { path, isSending: true })
    preview(id, { spaceImag: path })
    let url = ''
    const agreed = await attempt(
      async () => {
        url = await uploadFile({ filePath: path, directory: 'space/cover', name: 'file' })
        return isWanted() ? update(target, url) : { code: 0 }
      },
      { failed: '更新失败' },
    )
    if (!isWanted()) return
    endPreview(id, 'spaceImag')
    if (!agreed) return void pictures.set(id, { path, isSending: false })
    pictures.delete(id)
    change(id, { spaceImag: url })
    releaseFile(path)
    showToast({ title: '封面更新成功' })
  }

  async function deleteSpaceCover() {
    const target = space.value!
    const { id, defaultSpaceImg } = target
    const isDefault = await ask({
      title: '删除封面',
      content: '确定要删除该空间的封面图片吗？',
      icon: 'ri:image-line',
      deed: () => update(target, defaultSpaceImg),
      failed: '恢复失败',
      refused: '恢复默认封面失败',
    })
    if (!isDefault) return
    change(id, { spaceImag: defaultSpaceImg })
    showToast({ title: '已恢复默认封面' })
  }

  return {
    isOpen,
    space,
    /** The one of the open sheet. */
    picture: computed(() => pictures.get(spaceId.value!)),
    isSending: (id: number) => !!pictures.get(id)?.isSending,
    openCoverSheet,
    closeCoverSheet,
    uploadSpaceCover,
    sendAgain: () => send(space.value!, pictures.get(spaceId.value!)!.path),
    deleteSpaceCover,
  }
}
export type SpaceCover = ReturnType<typeof useSpaceCover>
