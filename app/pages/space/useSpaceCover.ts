import { computed, ref } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { addPendingPicture, pendingPictures, uploadPendingPicture } from '../../data/general/pending-pictures'
import { updateSpaceCover, type SpaceRecord } from '../../data/spaces/space'
import { chooseImages } from '../../services/media-choice'
import { getErrorMessage } from '../../services/reply'
import { showToast, useAskUser } from '../../shell/overlays'
import type { MediaSource } from '../../shell/media'
import { trackReplyStatus } from './counted'
import type { SpaceList } from './useSpaceList'

/** The sheet in which the owner changes a space's cover. */
export function useSpaceCover({ spaces, changeSpace }: SpaceList) {
  const askUser = useAskUser()
  const isOpen = ref(false)
  const spaceId = ref<number>()
  const space = computed(() => spaces.value.find(({ id }) => id === spaceId.value))

  function openCoverSheet({ id }: SpaceRecord) {
    spaceId.value = id
    isOpen.value = true
  }
  const closeCoverSheet = () => void (isOpen.value = false)

  async function uploadSpaceCover(source: MediaSource) {
    const target = space.value!
    try {
      const [picture] = await chooseImages({ sourceType: [source] })
      await addPendingPicture(target.id, picture)
    } catch (failure) {
      return showToast({ title: getErrorMessage(failure, '更新失败') })
    }
    await uploadPicture(target)
  }

  const saveCover = (spaceToChange: SpaceRecord, cover: string) =>
    trackReplyStatus('修改空间封面', spaceToChange, updateSpaceCover(spaceToChange.id, cover))

  /** Takes its time on a slow network, and the user goes on meanwhile: also to another picture, which then counts. */
  async function uploadPicture(spaceToChange: SpaceRecord) {
    let isNewest = true
    const call = async () => {
      const reply = await uploadPendingPicture(spaceToChange.id, (_, url) => saveCover(spaceToChange, url))
      isNewest = !!reply
      return reply ?? { code: 0 }
    }
    if ((await sendOrShowError(call, { failed: '更新失败' })) && isNewest) showToast({ title: '封面更新成功' })
  }

  async function deleteSpaceCover() {
    const target = space.value!
    const { id, defaultSpaceImg } = target
    const isDefault = await askUser({
      title: '删除封面',
      content: '确定要删除该空间的封面图片吗？',
      icon: 'ri:image-line',
      operation: () => saveCover(target, defaultSpaceImg),
      failed: '恢复失败',
      refused: '恢复默认封面失败',
    })
    if (!isDefault) return
    changeSpace(id, { spaceImag: defaultSpaceImg })
    showToast({ title: '已恢复默认封面' })
  }

  return {
    isOpen,
    space,
    /** The one of the open sheet. */
    pendingPicture: computed(() => pendingPictures.get(spaceId.value!)),
    isUploading: (id: number) => !!pendingPictures.get(id)?.isSending,
    openCoverSheet,
    closeCoverSheet,
    uploadSpaceCover,
    retryUpload: () => uploadPicture(space.value!),
    deleteSpaceCover,
  }
}
export type SpaceCover = ReturnType<typeof useSpaceCover>
