import { changeHomeCard } from '../../data/spaces/home-cards'
import { isFavorite, leaveSharedSpace, markFavorite } from '../../data/spaces/space'
import { fillPath } from '../../services/fill-path'
import { messageOf, succeeded } from '../../services/reply'
import { trackEventAsync } from '../../services/tracker'
import { emit } from '../../services/events'
import { showToast, useAsk } from '../../shell/overlays'
import { usePage } from '../../shell/page'
import { closePage, leavePage, navigateTo } from '../../shell/page-stack'
import type { DeviceLink } from './device-link/device-link'
import type { SpacePet, SpaceState } from './space-state'

interface Needs {
  space: SpaceState
  link: DeviceLink
}

const open = (...[route, query]: Parameters<typeof fillPath>) => void navigateTo(fillPath(route, query))

/** What a tap on the page does that touches no device: the mark, and the ways to other pages. */
export function useSpaceActions({ space, link }: Needs) {
  const page = usePage()!
  const ask = useAsk()
  const warn = (message: string) => showToast({ title: message, type: 'warning', simple: true })
  const spaceIdOr = (message: string) => space.spaceId || void warn(message)

  async function toggleFavorite(): Promise<void> {
    const spaceId = spaceIdOr('空间信息不存在')
    if (!spaceId) return
    const before = space.spaceInfo.isFavorite
    const isMarked = !isFavorite({ isFavorite: before ?? 0 })
    const mark = isMarked ? 1 : 0
    const show = (shown: typeof before) => (space.spaceInfo = { ...space.spaceInfo, isFavorite: shown })
    show(mark)
    trackEventAsync(isMarked ? '收藏空间' : '取消收藏', { spaceId })
    const reply = await markFavorite(spaceId, isMarked).catch((failure: unknown) => failure as never)
    if (succeeded(reply)) {
      changeHomeCard(spaceId, { isFavorite: mark })
      showToast({ title: isMarked ? '已收藏' : '已取消收藏', type: 'success', centered: true })
    } else {
      show(before)
      showToast({ title: messageOf(reply, '操作失败'), type: 'error', simple: true })
    }
  }

  function shareSpace(): void {
    const spaceId = spaceIdOr('空间信息不存在')
    if (!spaceId) return
    trackEventAsync('空间详情分享', { spaceId, timestamp: Date.now() })
    open('/pagesE/share/create-share/create-share', { spaceId })
  }

  /** Gives up a space that somebody else shared; only they can bring it back. */
  async function deleteSpace(): Promise<void> {
    const hasLeft = await ask({
      title: '退出空间',
      content: `确定要退出"${space.spaceInfo.name}"吗？退出后需要对方重新分享。`,
      icon: 'ri:logout-box-r-line',
      confirmText: '退出',
      theme: 'error',
      deed: () => leaveSharedSpace(space.spaceId),
      failed: '退出失败，请稍后重试',
    })
    if (!hasLeft) return
    changeHomeCard(space.spaceId, null)
    showToast({ title: '删除空间成功', icon: 'success', duration: 1500 })
    void closePage(page, 500).then(() => emit('shareCreated'))
  }

  return {
    toggleFavorite,
    shareSpace,
    deleteSpace,

    goBack: () => void leavePage(),

    goToPetDetail: ({ id }: SpacePet) =>
      open('/pagesD/pet/pet-info-detail/pet-info-detail', { id, from: 'space-detail', spaceId: space.spaceId }),

    toAddPet: () =>
      open('/pagesD/pet/add-pet/add-pet', {
        spaceId: space.spaceId,
        spaceTempId: space.spaceInfo.spaceTemplateId ?? space.petInfo.spaceTemplateId ?? 'null',
      }),

    openConsumableSelector() {
      const spaceId = spaceIdOr('获取空间信息失败')
      if (spaceId) open('/pagesC/device/consumable-list/consumable-list', { spaceId })
    },

    goToDeviceHistory() {
      if (link.devices.value.length) {
        open('/pagesC/device/history-data/history-data', { spaceId: space.spaceId })
      } else warn('暂无设备')
    },

    /** A home for the page's pet. */
    goToCreateSpace() {
      const { id, catatoryId, name } = space.petInfo
      if (!id || !catatoryId) return warn('宠物信息不完整')
      const query = { petId: id, categoryId: catatoryId, petName: name || '宠物' }
      open('/pagesD/space/space-select/space-select', query)
    },
  }
}

export type SpaceActions = ReturnType<typeof useSpaceActions>
