import { ref } from 'vue'
import { sendOrShowError } from '../../../composables/send-or-show-error'
import type { useOperations } from '../../../composables/useOperations'
import { useTextDraft } from '../../../composables/useTextDraft'
import { usePagedList } from '../../../composables/usePagedList'
import {
  addComment,
  deleteComment,
  listComments,
  type CommentSorting,
  type CommentRecord,
  type ReplyTarget,
} from '../../../data/community/comment'
import { isMe, isSameId, type Id } from '../../../data/community/person'
import { setCommentLiked } from '../../../data/community/reaction'
import { showActionSheet, showToast, useAskUser } from '../../../shell/overlays'
import { copyText } from '../../../shell/system'
import type { ThreadKind } from './kinds'
import { countReplies, useReplies } from './useReplies'

const LONGEST = 500

/** A comment, or a reply under one. */
interface Place {
  row: CommentRecord
  /** Of a reply: the comment above it. */
  above?: CommentRecord
}

export const isLiked = ({ isLiked, likedStatus }: CommentRecord): boolean => isLiked ?? likedStatus === 1

/** What readers say to a post, and the reader's own part in it. */
export function useThread(
  postId: Id,
  kind: ThreadKind,
  deeds: ReturnType<typeof useOperations>,
  /** So many more, or fewer, have been said. */
  counted: (change: number) => void,
) {
  const askUser = useAskUser()
  const order = ref<CommentSorting>('time')
  const comments = usePagedList<CommentRecord>((page) => listComments(postId, page, order.value), {
    pageSize: kind.pageSize,
    dependsOn: () => order.value,
  })
  const replies = useReplies(comments, order, kind)

  function change({ row, above }: Place, changes: Partial<CommentRecord>) {
    if (above) replies.change(above, row.id, changes)
    else comments.change(row.id, changes)
  }

  const like = (place: Place) =>
    deeds.run(`like ${place.row.id}`, async () => {
      const { id, commentUserId, likeCount = 0 } = place.row
      const becomes = !isLiked(place.row)
      const call = () => setCommentLiked({ id, authorId: commentUserId }, becomes)
      if (await sendOrShowError(call, { failed: '操作失败，请重试', refused: '操作失败' })) {
        const likes = Math.max(0, likeCount + (becomes ? 1 : -1))
        return change(place, { isLiked: becomes, likedStatus: Number(becomes), likeCount: likes })
      }
      // Perhaps only the answer was lost: the next tap would take the like away again.
      if (place.above) void replies.reload(place.above)
      else void comments.refresh()
    })

  // ---- What can be done with a row that is held --------------------------------------------------------------------

  async function remove({ row, above }: Place) {
    const content = `确定要删除这条${above && kind.offersDeletion === 'own' ? '回复' : '评论'}吗？`
    const deed = () => deleteComment(row.id)
    const texts = { failed: '删除失败，请重试', refused: '删除失败' }
    if (!(await askUser({ title: '提示', content, theme: 'error', confirmText: '删除', operation: deed, ...texts })))
      return
    showToast({ title: '删除成功', icon: 'success' })
    counted(above ? -1 : -1 - countReplies(row))
    if (!above) return comments.remove(row.id)
    replies.remove(above, row.id)
    comments.change(above.id, { childCommentCount: Math.max(0, countReplies(above) - 1) })
  }

  async function showMenu(place: Place) {
    const mayDelete = kind.offersDeletion === 'all' || isMe(place.row.commentUserId)
    const choice = await showActionSheet([
      { text: '复制', icon: 'ri:file-copy-line' },
      ...(mayDelete ? [{ text: '删除', icon: 'ri:delete-bin-line', danger: true }] : []),
    ])
    if (choice === 1) return remove(place)
    if (choice !== 0) return
    await copyText(place.row.commentContent ?? '')
    showToast({ title: kind.copied, icon: 'success' })
  }

  // ---- Writing -----------------------------------------------------------------------------------------------------

  const target = ref<(ReplyTarget & { name: string }) | null>(null)
  // Words for one person do not turn into words for all.
  const text = useTextDraft(
    () => `comment_${postId}_${target.value ? `${target.value.topLevelId}_${target.value.userId}` : ''}`,
  )

  /** Nobody to answer, or whom; what is on its way goes to whom it was written. */
  const address = (to: typeof target.value) => void (deeds.isRunning('comment') || (target.value = to))
  const answer = ({ row, above = row }: Place) =>
    address({ topLevelId: above.id, userId: row.commentUserId, name: row.commentUserName || '匿名用户' })

  /** `sent` hears of what has been said, and whether to all. */
  function send(sent: (toAll: boolean) => void = () => {}) {
    // Within the deed: the field that the first of two quick taps has emptied is no mistake of the user's.
    return deeds.run('comment', async () => {
      const content = text.value.trim()
      const to = target.value
      if (!content) return showToast({ title: '请输入评论内容' })
      const texts = { failed: kind.failed, refused: to ? '回复失败' : '评论失败' }
      if (!(await sendOrShowError(() => addComment(postId, content, to), texts))) return
      text.value = ''
      target.value = null
      counted(1)
      sent(!to)
      showToast({ title: to ? '回复成功' : '评论成功', icon: 'success' })

      const above = to && comments.items.value.find(({ id }) => isSameId(id, to.topLevelId))
      if (above) {
        replies.reveal(above)
        comments.change(above.id, { childCommentCount: countReplies(above) + 1 })
        // Whoever writes sees it: among the most liked ones a new comment stands last.
      } else if (order.value !== 'time') order.value = 'time'
      else void comments.refresh()
    })
  }

  return {
    kind,
    order,
    comments,
    replies,
    deeds,
    like,
    showMenu,
    target,
    text,
    address,
    answer,
    send,
    longest: LONGEST,
  }
}
export type Thread = ReturnType<typeof useThread>
