import { computed, ref } from 'vue'
import { attempt } from '../../composables/attempt'
import { updateSpace, type SpaceRecord } from '../../data/space'
import { chooseImages } from '../../services/media-choice'
import { messageOf } from '../../services/reply'
import { uploadFile } from '../../services/upload'
import { showToast, useAsk } from '../../shell/feedback'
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
  /** A picture that did not get through; it can be sent again. */
  const unsent = ref('')

  function openCoverSheet({ id }: SpaceRecord) {
    spaceId.value = id
    unsent.value = ''
    isOpen.value = true
  }
  const closeCoverSheet = () => void (isOpen.value = false)

  /** `id`, `name` and category go along with every new cover. */
  const update = (to: SpaceRecord, spaceImag: string) =>
    counted('修改空间封面', to, updateSpace({ id: to.id, name: to.name, catatoryId: to.catatoryId, spaceImag }))

  async function uploadSpaceCover(source: MediaSource) {
    try {
      const [picture] = await chooseImages({ sourceType: [source] })
      await send(picture)
    } catch (failure) {
      showToast({ title: messageOf(failure, '更新失败') })
    }
  }

  async function send(picture: string) {
    const target = space.value
    if (!target) return
    const { id } = target
    preview(id, { spaceImag: picture })
    let url = ''
    const agreed = await attempt(
      async () => {
        url = await uploadFile({ filePath: picture, directory: 'space/cover', name: 'file' })
        return update(target, url)
      },
      { loading: '上传中...', failed: '更新失败' },
    )
    unsent.value = agreed ? '' : picture
    if (agreed) {
      change(id, { spaceImag: url })
      releaseFile(picture)
      showToast({ title: '封面更新成功' })
    }
    endPreview(id, 'spaceImag')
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
    unsent,
    openCoverSheet,
    closeCoverSheet,
    uploadSpaceCover,
    sendAgain: () => send(unsent.value),
    deleteSpaceCover,
  }
}
export type SpaceCover = ReturnType<typeof useSpaceCover>
