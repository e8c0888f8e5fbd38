import { computed, ref } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { addPendingPicture, pendingPictures, uploadPendingPicture } from '../../data/general/pending-pictures'
import { updateSpaceCover, type SpaceRecord } from '../../data/spaces/space'
import { chooseImages } from '../../services/media-choice'
import { getErrorMessage } from '../../services/reply'
import { showToast, useAskUser } from '../../shell/overlays'
import type { MediaSource } from '../../shell/media'
import { trackEventWithReplyStatus } from './track-reply-status'
import type { SpaceList } from './useSpaceList'

/** Lets the owner change the cover picture of a space. */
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

  async function uploadSpaceCover(pictureSource: MediaSource) {
    const target = space.value!
    try {
      const [picture] = await chooseImages({ sourceType: [pictureSource] })
      await addPendingPicture(target.id, picture)
    } catch (failure) {
      return showToast({ title: getErrorMessage(failure, '更新失败') })
    }
    await uploadCoverPicture(target)
  }

  /** Saves the URL of a picture as the cover of a space. */
  const saveCover = (spaceToChange: SpaceRecord, coverUrl: string) =>
    trackEventWithReplyStatus('修改空间封面', spaceToChange, updateSpaceCover(spaceToChange.id, coverUrl))

  /**
   * Uploads the selected picture and saves it as the cover. On a slow network, the user may select another picture in
   * the meantime. Then only the newer one becomes the cover, and no toast is shown for the older one.
   */
  async function uploadCoverPicture(spaceToChange: SpaceRecord) {
    let isNewest = true
    const uploadAndSaveCover = async () => {
      const reply = await uploadPendingPicture(spaceToChange.id, (_, url) => saveCover(spaceToChange, url))
      isNewest = !!reply
      return reply ?? { code: 0 }
    }
    if ((await sendOrShowError(uploadAndSaveCover, { failed: '更新失败' })) && isNewest)
      showToast({ title: '封面更新成功' })
  }

  async function deleteSpaceCover() {
    const target = space.value!
    const { id, defaultSpaceImg } = target
    const restoreDefaultCover = () => saveCover(target, defaultSpaceImg)
    const isDefault = await askUser({
      title: '删除封面',
      content: '确定要删除该空间的封面图片吗？',
      icon: 'ri:image-line',
      onConfirm: restoreDefaultCover,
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
    /** The new picture for the space in the open sheet, while it isn't uploaded yet. */
    pendingPicture: computed(() => pendingPictures.get(spaceId.value!)),
    isCoverUploading: (id: number) => !!pendingPictures.get(id)?.isSending,
    openCoverSheet,
    closeCoverSheet,
    uploadSpaceCover,
    retryCoverUpload: () => uploadCoverPicture(space.value!),
    deleteSpaceCover,
  }
}
export type SpaceCover = ReturnType<typeof useSpaceCover>
