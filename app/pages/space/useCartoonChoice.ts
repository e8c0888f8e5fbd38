import { ref } from 'vue'
import { attempt } from '../../composables/attempt'
import { listPetsInSpace, takeCartoonFromPet, type SpaceRecord } from '../../data/space'
import { messageOf, succeeded } from '../../services/reply'
import { showToast } from '../../shell/feedback'
import { onShow } from '../../shell/page'
import type { SpaceList } from './useSpaceList'

export interface PetRow {
  id: string | number
  name: string
  cartoonImg: string
}

/** Chooses one of a space's pets as the sticker on its picture. */
export function useCartoonChoice({ change }: SpaceList) {
  const isOpen = ref(false)
  /** What stands where there are no pets to show. */
  const hint = ref('')
  const pets = ref<PetRow[]>([])
  let spaceId: number | null = null

  function editCartoonImage({ id }: SpaceRecord) {
    spaceId = id
    pets.value = []
    hint.value = '加载中...'
    isOpen.value = true
    void loadPets(id)
  }

  async function loadPets(id: number) {
    let rows: PetRow[] = []
    let trouble = ''
    try {
      const reply = await listPetsInSpace(id)
      if (succeeded(reply)) {
        rows = (reply.data ?? []).map(({ objectId, objectName, cartoonImg }) => ({
          id: objectId,
          name: objectName || '未知宠物',
          cartoonImg: cartoonImg ?? '',
        }))
      } else trouble = '获取宠物列表失败'
    } catch (failure) {
      trouble = messageOf(failure, '获取失败')
    }
    // Closed meanwhile, or open for another space.
    if (spaceId !== id) return
    if (trouble) showToast({ title: trouble })
    else pets.value = rows
    hint.value = trouble || '该空间暂无绑定宠物'
  }
  // The user may come back from making a picture.
  onShow(() => void (spaceId !== null && loadPets(spaceId)))

  function closePicker() {
    isOpen.value = false
    spaceId = null
  }

  async function selectPetForCartoon({ id: petId, cartoonImg }: PetRow) {
    if (!cartoonImg) return showToast({ title: '该宠物暂无可用图片' })
    const id = spaceId!
    closePicker()
    const agreed = await attempt(() => takeCartoonFromPet(id, petId), { loading: '更新中...', failed: '更新失败' })
    if (!agreed) return
    change(id, { spaceCartoonImag: cartoonImg })
    showToast({ title: '卡通图更新成功' })
  }

  return { isOpen, hint, pets, editCartoonImage, closePicker, selectPetForCartoon }
}
export type CartoonChoice = ReturnType<typeof useCartoonChoice>
