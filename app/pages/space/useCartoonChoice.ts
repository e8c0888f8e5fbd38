import { ref } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { useRecord } from '../../composables/useRecord'
import { listPetsInSpace, copyPetCartoonToSpace, type SpaceBinding, type SpaceRecord } from '../../data/spaces/space'
import { showToast } from '../../shell/overlays'
import type { SpaceList } from './useSpaceList'

/** Lets the user select the pet whose cartoon is shown on the picture of a space. */
export function useCartoonChoice({ changeSpace }: SpaceList) {
  const isOpen = ref(false)
  const spaceId = ref(0)
  const getSpaceId = () => spaceId.value
  const pets = useRecord(() => listPetsInSpace(getSpaceId()), {
    getRecordKey: getSpaceId,
    failed: '获取宠物列表失败',
  })

  function editCartoonImage({ id }: SpaceRecord) {
    spaceId.value = id
    isOpen.value = true
  }
  const closeCartoonPicker = () => void (isOpen.value = false)

  async function selectPetForCartoon({ objectId, cartoonImg }: SpaceBinding) {
    if (!cartoonImg) return showToast({ title: '该宠物暂无可用图片' })
    const id = spaceId.value
    closeCartoonPicker()
    const isSaved = await sendOrShowError(() => copyPetCartoonToSpace(id, objectId), {
      loading: '更新中...',
      failed: '更新失败',
    })
    if (!isSaved) return
    changeSpace(id, { spaceCartoonImag: cartoonImg })
    showToast({ title: '卡通图更新成功' })
  }

  return { isOpen, spaceId, pets, editCartoonImage, closeCartoonPicker, selectPetForCartoon }
}
export type CartoonChoice = ReturnType<typeof useCartoonChoice>
