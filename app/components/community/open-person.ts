import { isMe, type Id } from '../../data/community/person'
import { fillPath } from '../../services/fill-path'
import { showToast } from '../../shell/overlays'
import { navigateTo, switchTab } from '../../shell/page-stack'

/** Opens the page of a user. For the signed-in user this is the profile tab. */
export function openPersonPage(userId: Id | null | undefined): void {
  if (!userId) showToast({ title: '用户信息不存在' })
  else if (isMe(userId)) void switchTab('/pages/profile/profile')
  else void navigateTo(fillPath('/pagesB/user/visitor-profile/visitor-profile', { userId }))
}
