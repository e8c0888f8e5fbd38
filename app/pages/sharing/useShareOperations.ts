import { updateSpaceInLists } from '../../data/spaces/home-cards'
import { SHARE_STATUS } from '../../data/general/codes'
import {
  acceptInvitation,
  deleteShare,
  endRecipientAccess,
  rejectInvitation,
  type ReceivedShare,
} from '../../data/spaces/share'
import type { ApiResponse } from '../../services/reply'
import { showToast, useAskUser, type Question } from '../../shell/overlays'
import type { OwnShare } from './shares-list'

/** Returns operations for shares and invitations. Each one first asks the user to confirm. */
export function useShareOperations(refreshShares: () => unknown) {
  const askUser = useAskUser()

  /**
   * Asks a question, and runs the operation if the user confirms. After it has succeeded, shows a toast and refreshes
   * the shares. Returns whether it has succeeded.
   */
  async function runIfConfirmed(operation: () => Promise<ApiResponse>, question: Question, successMessage: string) {
    if (!(await askUser({ ...question, onConfirm: operation }))) return false
    showToast({ title: successMessage, icon: 'success' })
    void refreshShares()
    return true
  }

  const deleteQuestion = {
    title: '删除分享',
    content: '确定要删除这条分享记录吗？',
    confirmText: '删除',
    icon: 'ri:delete-bin-line',
    theme: 'error',
    failed: '删除分享失败',
  } as const

  /** Removes the space of a deleted invitation from the home page, if the user had accepted the invitation. */
  const removeSpaceFromHomePage = ({ recipientStatus, spaceId }: ReceivedShare) =>
    recipientStatus === SHARE_STATUS.ACCEPTED && updateSpaceInLists(spaceId, null)

  const getInviterName = ({ sharerUserName }: ReceivedShare) => sharerUserName || '未知用户'

  return {
    revokeAccess: (share: OwnShare, { id, recipientUserName }: OwnShare['recipients'][number]) =>
      runIfConfirmed(
        () => endRecipientAccess(share.id, id),
        {
          title: '撤销分享',
          content: `确定要撤销对"${recipientUserName}"的分享吗？`,
          confirmText: '撤销',
          theme: 'warning',
        },
        '已撤销分享',
      ),

    removeShare: ({ id }: OwnShare) => runIfConfirmed(() => deleteShare(id), deleteQuestion, '已删除该分享'),

    async removeInvitation(invitation: ReceivedShare) {
      const { shareId, recipientId } = invitation
      const isDeleted = await runIfConfirmed(() => deleteShare(shareId, recipientId), deleteQuestion, '已删除该分享')
      if (isDeleted) removeSpaceFromHomePage(invitation)
    },

    async leaveSpace(invitation: ReceivedShare) {
      const { shareId, recipientId } = invitation
      const question = {
        title: '取消接受的分享',
        content: `确定要取消接受"${getInviterName(invitation)}"的分享吗？`,
        theme: 'error',
      } as const
      const hasLeft = await runIfConfirmed(() => endRecipientAccess(shareId, recipientId), question, '已取消接受')
      if (hasLeft) removeSpaceFromHomePage(invitation)
    },

    joinSpace(invitation: ReceivedShare) {
      const code = invitation.shareCode || invitation.shareId
      if (!code) return showToast({ title: '邀请码无效，请刷新重试', duration: 2500 })
      const question = {
        title: '接受邀请',
        content: `确定要加入"${invitation.spaceName || '未命名空间'}"吗？`,
        icon: 'ri:home-heart-line',
        failed: '接受邀请失败，请重试',
        refused: '接受邀请失败',
      }
      return runIfConfirmed(() => acceptInvitation(code), question, '已加入空间')
    },

    declineInvitation: (invitation: ReceivedShare) =>
      runIfConfirmed(
        () => rejectInvitation(invitation.shareCode || invitation.shareId),
        {
          title: '拒绝邀请',
          content: `确定要拒绝"${getInviterName(invitation)}"的邀请吗？`,
          theme: 'error',
          failed: '拒绝邀请失败',
        },
        '已拒绝',
      ),
  }
}
