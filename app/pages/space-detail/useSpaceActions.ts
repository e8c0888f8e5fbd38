import { sendOrShowError } from '../../composables/send-or-show-error'
import { useOperationsThatNeedSignIn } from '../../composables/useOperationsThatNeedSignIn'
import { updateSpaceInLists } from '../../data/spaces/home-cards'
import { isFavorite, leaveSharedSpace, setSpaceFavorite } from '../../data/spaces/space'
import type { SpacePet } from '../../data/spaces/space-contents'
import { fillPath } from '../../services/fill-path'
import { trackEventAsync } from '../../services/tracker'
import { emit } from '../../services/events'
import { showToast, useAskUser } from '../../shell/overlays'
import { usePage } from '../../shell/page'
import { closePage, leavePage, navigateTo } from '../../shell/page-stack'
import type { Space } from './useSpace'

const openPage = (path: string, query: Parameters<typeof fillPath>[1]) => void navigateTo(fillPath(path, query))

/** Returns the actions of the space page that don't control a device, such as opening other pages. */
export function useSpaceActions(space: Space) {
  const page = usePage()!
  const askUser = useAskUser()
  const { run } = useOperationsThatNeedSignIn()
  const showWarning = (message: string) => showToast({ title: message, type: 'warning', simple: true })
  /** Returns the id of the space. If it isn't known yet, shows a warning and returns undefined. */
  const getSpaceIdOrWarn = (warning: string) => space.id || void showWarning(warning)

  async function toggleSpaceFavorite(): Promise<void> {
    const spaceId = getSpaceIdOrWarn('空间信息不存在')
    if (!spaceId) return
    const previousValue = isFavorite({ isFavorite: 0, ...space.info }) ? 1 : 0
    const newValue = previousValue ? 0 : 1
    space.changeInfo({ isFavorite: newValue })
    trackEventAsync(newValue ? '收藏空间' : '取消收藏', { spaceId })
    const isDone = await sendOrShowError(() => setSpaceFavorite(spaceId, !!newValue), { failed: '操作失败' })
    space.changeInfo({ isFavorite: isDone ? newValue : previousValue })
    if (isDone) showToast({ title: newValue ? '已收藏' : '已取消收藏', type: 'success', centered: true })
  }

  function shareSpace(): void {
    const spaceId = getSpaceIdOrWarn('空间信息不存在')
    if (!spaceId) return
    trackEventAsync('空间详情分享', { spaceId, timestamp: Date.now() })
    openPage('/pagesE/share/create-share/create-share', { spaceId })
  }

  /** Ends this user's access to a space that belongs to somebody else. Only the owner can give access again. */
  async function deleteSpace(): Promise<void> {
    const leaveSpace = () => leaveSharedSpace(space.id)
    const hasLeft = await askUser({
      title: '退出空间',
      content: `确定要退出"${space.info.name}"吗？退出后需要对方重新分享。`,
      icon: 'ri:logout-box-r-line',
      confirmText: '退出',
      theme: 'error',
      onConfirm: leaveSpace,
      failed: '退出失败，请稍后重试',
    })
    if (!hasLeft) return
    updateSpaceInLists(space.id, null)
    showToast({ title: '删除空间成功', icon: 'success', duration: 1500 })
    void closePage(page, 500).then(() => emit('shareCreated'))
  }

  function openAddPetPage(): void {
    const spaceTempId = space.info.spaceTemplateId ?? space.pet.spaceTemplateId ?? 'null'
    openPage('/pagesD/pet/add-pet/add-pet', { spaceId: space.id, spaceTempId })
  }

  return {
    toggleFavorite: () => run('favourite', toggleSpaceFavorite),
    shareSpace,
    deleteSpace,

    goBack: () => void leavePage(),

    goToPetDetail: ({ id }: SpacePet) =>
      openPage('/pagesD/pet/pet-info-detail/pet-info-detail', { id, from: 'space-detail', spaceId: space.id }),

    toAddPet: openAddPetPage,

    openConsumableSelector() {
      const spaceId = getSpaceIdOrWarn('获取空间信息失败')
      if (spaceId) openPage('/pagesC/device/consumable-list/consumable-list', { spaceId })
    },

    goToDeviceHistory() {
      if (space.devices.length) {
        openPage('/pagesC/device/history-data/history-data', { spaceId: space.id })
      } else showWarning('暂无设备')
    },

    /** Opens the page on which the user selects or creates a space for the pet. */
    goToCreateSpace() {
      const { id, catatoryId, name } = space.pet
      if (!id || !catatoryId) return showWarning('宠物信息不完整')
      const query = { petId: id, categoryId: catatoryId, petName: name || '宠物' }
      openPage('/pagesD/space/space-select/space-select', query)
    },
  }
}

export type SpaceActions = ReturnType<typeof useSpaceActions>
