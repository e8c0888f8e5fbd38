import { getErrorOrOfflineMessage } from '../../../composables/send-or-show-error'
import { PICTURE_MISSING, type PictureUpload } from '../../../composables/usePictureUpload'
import { createPet, getPet, type NewPet } from '../../../data/pets/pet'
import { movePetToSpace } from '../../../data/spaces/space'
import { getErrorMessage, hasSucceeded } from '../../../services/reply'
import { trackEventAsync } from '../../../services/tracker'
import { emit } from '../../../services/events'
import { overlays, showLoading, showToast, useAskUser } from '../../../shell/overlays'
import { usePage } from '../../../shell/page'
import { closePage, pageStack, redirectTo } from '../../../shell/page-stack'
import type { PetSpaceChoice } from './usePetSpaceChoice'

const PET_LIST_PAGE = '/pagesD/pet/pet-info/pet-info'
const DEFAULT_ERROR = '创建失败，请稍后重试'

/**
 * Moves a pet to a space. Returns whether the pet is there, which is also true if only the backend's reply was lost.
 */
async function addPetToSpace(petId: number, spaceId: number): Promise<boolean> {
  if (await movePetToSpace(spaceId, petId).then(hasSucceeded, () => false)) return true
  const pet = await getPet(petId).catch(() => null)
  return String(pet?.data?.spaceId) === String(spaceId)
}

/** Creates a new pet and moves it to the space that the user has chosen. */
export function usePetCreation(
  picture: PictureUpload,
  spaceChoice: PetSpaceChoice,
  getTrackingData: () => Record<string, unknown>,
) {
  const page = usePage()!
  const askUser = useAskUser()

  /**
   * Creates the pet and moves it to its space. Returns null if the backend has refused to create the space. The user
   * has then seen an error message.
   */
  async function createPetInSpace(buildPet: () => Omit<NewPet, 'spaceId'>) {
    // If the photo can't be uploaded, the pet is created without it.
    const hasPicture = await picture.finishUpload()
    const pet = buildPet()
    const data = { ...getTrackingData(), has_avatar: !!pet.avatar }
    trackEventAsync('开始创建宠物', data)
    const spaceId = await spaceChoice.getOrCreateSpace()
    if (!spaceId) return null
    const reply = await createPet({ ...pet, spaceId })
    trackEventAsync(hasSucceeded(reply) ? '创建宠物成功' : '创建宠物失败', data)
    if (!hasSucceeded(reply)) throw new Error(getErrorMessage(reply, '创建宠物失败'))
    const isInSpace = await addPetToSpace(reply.data!, spaceId)
    return { name: pet.name, isInSpace, hasPicture }
  }

  /** Returns a text that tells the user whether the new pet is in the chosen space. */
  function formatAddedToSpaceText(isInSpace: boolean) {
    const spaceName =
      spaceChoice.mode.value === 'select' ? spaceChoice.space.value?.name : spaceChoice.spaceName.value.trim()
    if (!isInSpace) return `还没有放进空间"${spaceName}"，可以在空间里添加。`
    return spaceChoice.mode.value === 'select' ? `已关联到空间"${spaceName}"！` : `空间"${spaceName}"已创建！`
  }

  /** Returns to the list of pets if it is the previous page. Otherwise opens the list. */
  async function openPetList() {
    const previousPage = pageStack[pageStack.indexOf(page) - 1]
    if (previousPage?.route.includes('pet-info')) await closePage(page)
    else await redirectTo(PET_LIST_PAGE)
    emit('refreshPetList')
  }

  /**
   * Creates the pet and shows a dialog with the result. Returns whether the pet was created. `buildPet` is called after
   * the photo was uploaded, because the pet contains its URL.
   */
  async function createPetAndShowResult(buildPet: () => Omit<NewPet, 'spaceId'>): Promise<boolean> {
    const endLoading = showLoading('正在创建...')
    try {
      const createdPet = await createPetInSpace(buildPet)
      if (!createdPet) {
        // `request` shows no error toast within 30 seconds after another one. The user would see nothing then.
        if (!overlays.toast) showToast({ title: DEFAULT_ERROR })
        return false
      }
      const pictureText = createdPet.hasPicture ? '' : PICTURE_MISSING
      const content = `${createdPet.name}已经成功加入你的家庭！\n${formatAddedToSpaceText(createdPet.isInSpace)}${pictureText}`
      void askUser({
        title: '添加成功',
        content,
        icon: 'ri:checkbox-circle-line',
        theme: 'success',
        showCancel: false,
      }).then(openPetList)
      return true
    } catch (error) {
      const content = getErrorOrOfflineMessage(error, DEFAULT_ERROR)
      void askUser({ title: '添加失败', content, icon: 'ri:error-warning-line', theme: 'warning', showCancel: false })
      return false
    } finally {
      endLoading()
    }
  }
  return { createPetAndShowResult }
}
