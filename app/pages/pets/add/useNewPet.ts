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
import type { NewHome } from './useNewHome'

const LIST = '/pagesD/pet/pet-info/pet-info'
const FAILED = '创建失败，请稍后重试'

/** Puts a pet into a space. True when it lives there, also when the answer was lost. */
async function settle(petId: number, spaceId: number): Promise<boolean> {
  if (await movePetToSpace(spaceId, petId).then(hasSucceeded, () => false)) return true
  const pet = await getPet(petId).catch(() => null)
  return String(pet?.data?.spaceId) === String(spaceId)
}

/** The last step: makes the pet and puts it into its space. */
export function useNewPet(picture: PictureUpload, home: NewHome, petData: () => Record<string, unknown>) {
  const page = usePage()!
  const askUser = useAskUser()

  /** Null when the backend refused the space, and has said why. */
  async function create(petWithAvatar: () => Omit<NewPet, 'spaceId'>) {
    // A pet can do without a picture that does not get through.
    const hasPicture = await picture.finishUpload()
    const pet = petWithAvatar()
    const data = { ...petData(), has_avatar: !!pet.avatar }
    trackEventAsync('开始创建宠物', data)
    const spaceId = await home.provide()
    if (!spaceId) return null
    const reply = await createPet({ ...pet, spaceId })
    trackEventAsync(hasSucceeded(reply) ? '创建宠物成功' : '创建宠物失败', data)
    if (!hasSucceeded(reply)) throw new Error(getErrorMessage(reply, '创建宠物失败'))
    const isAtHome = await settle(reply.data!, spaceId)
    return { name: pet.name, isAtHome, hasPicture }
  }

  /** What the user reads before the page goes. */
  function homeText(isAtHome: boolean) {
    const name = home.mode.value === 'select' ? home.space.value?.name : home.spaceName.value.trim()
    if (!isAtHome) return `还没有放进空间"${name}"，可以在空间里添加。`
    return home.mode.value === 'select' ? `已关联到空间"${name}"！` : `空间"${name}"已创建！`
  }

  async function leave() {
    const below = pageStack[pageStack.indexOf(page) - 1]
    if (below?.route.includes('pet-info')) await closePage(page)
    else await redirectTo(LIST)
    emit('refreshPetList')
  }

  /** True once the pet is there. After a failure everything stays as it was, to be tried again. */
  async function add(petWithAvatar: () => Omit<NewPet, 'spaceId'>): Promise<boolean> {
    const endLoading = showLoading('正在创建...')
    try {
      const added = await create(petWithAvatar)
      if (!added) {
        // The client says why, but not twice in a short time.
        if (!overlays.toast) showToast({ title: FAILED })
        return false
      }
      const pictureText = added.hasPicture ? '' : PICTURE_MISSING
      const content = `${added.name}已经成功加入你的家庭！\n${homeText(added.isAtHome)}${pictureText}`
      void askUser({
        title: '添加成功',
        content,
        icon: 'ri:checkbox-circle-line',
        theme: 'success',
        showCancel: false,
      }).then(leave)
      return true
    } catch (failure) {
      const content = getErrorOrOfflineMessage(failure, FAILED)
      void askUser({ title: '添加失败', content, icon: 'ri:error-warning-line', theme: 'warning', showCancel: false })
      return false
    } finally {
      endLoading()
    }
  }
  return { add }
}
