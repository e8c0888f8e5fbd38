import { ref } from 'vue'
import { sendOrShowError } from '../../../composables/send-or-show-error'
import type { useOperationsThatNeedSignIn } from '../../../composables/useOperationsThatNeedSignIn'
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
import type { ThreadOptions } from './thread-options'
import { getReplyCount, useReplies } from './useReplies'

const MAX_LENGTH = 500

/** A comment, or a reply to a comment. */
interface ThreadItem {
  row: CommentRecord
  /** The comment to which a reply belongs. */
  parent?: CommentRecord
}

export const isCommentLiked = ({ isLiked, likedStatus }: CommentRecord): boolean => isLiked ?? likedStatus === 1

/** Loads the comments on a post and their replies. Lets the user write, like and delete them. */
export function useCommentThread(
  postId: Id,
  options: ThreadOptions,
  operations: ReturnType<typeof useOperationsThatNeedSignIn>,
  /** Changes the number of comments that the page shows. `change` is negative after a deletion. */
  changeCommentCount: (change: number) => void,
) {
  const askUser = useAskUser()
  const sorting = ref<CommentSorting>('time')
  const getSorting = () => sorting.value
  const comments = usePagedList<CommentRecord>((page) => listComments(postId, page, sorting.value), {
    pageSize: options.pageSize,
    getFilters: getSorting,
  })
  const replies = useReplies(comments, sorting, options)

  function changeCommentOrReply({ row, parent }: ThreadItem, changes: Partial<CommentRecord>) {
    if (parent) replies.changeReply(parent, row.id, changes)
    else comments.change(row.id, changes)
  }

  const toggleLike = (item: ThreadItem) =>
    operations.run(`like ${item.row.id}`, async () => {
      const { id, commentUserId, likeCount = 0 } = item.row
      const willBeLiked = !isCommentLiked(item.row)
      const sendCommentLike = () => setCommentLiked({ id, authorId: commentUserId }, willBeLiked)
      if (await sendOrShowError(sendCommentLike, { failed: '操作失败，请重试', refused: '操作失败' })) {
        const likes = Math.max(0, likeCount + (willBeLiked ? 1 : -1))
        return changeCommentOrReply(item, { isLiked: willBeLiked, likedStatus: Number(willBeLiked), likeCount: likes })
      }
      // The backend may have stored the like although no confirmation has arrived. Another tap would then remove the
      // like, so load the current state.
      if (item.parent) void replies.reloadReplies(item.parent)
      else void comments.refresh()
    })

  // ---- The menu of a comment ----------------------------------------------------------------------------------------

  async function askAndDeleteComment({ row, parent }: ThreadItem) {
    const content = `确定要删除这条${parent && options.deletableComments === 'own' ? '回复' : '评论'}吗？`
    const sendDeletion = () => deleteComment(row.id)
    const isDeleted = await askUser({
      title: '提示',
      content,
      theme: 'error',
      confirmText: '删除',
      onConfirm: sendDeletion,
      failed: '删除失败，请重试',
      refused: '删除失败',
    })
    if (!isDeleted) return
    showToast({ title: '删除成功', icon: 'success' })
    changeCommentCount(parent ? -1 : -1 - getReplyCount(row))
    if (!parent) return comments.remove(row.id)
    replies.removeReply(parent, row.id)
    comments.change(parent.id, { childCommentCount: Math.max(0, getReplyCount(parent) - 1) })
  }

  async function showCommentMenu(item: ThreadItem) {
    const mayDelete = options.deletableComments === 'all' || isMe(item.row.commentUserId)
    const choice = await showActionSheet([
      { text: '复制', icon: 'ri:file-copy-line' },
      ...(mayDelete ? [{ text: '删除', icon: 'ri:delete-bin-line', danger: true }] : []),
    ])
    if (choice === 1) return askAndDeleteComment(item)
    if (choice !== 0) return
    await copyText(item.row.commentContent ?? '')
    showToast({ title: options.copiedText, icon: 'success' })
  }

  // ---- Writing ------------------------------------------------------------------------------------------------------

  const replyTarget = ref<(ReplyTarget & { name: string }) | null>(null)
  // Each reply has a draft of its own. Otherwise an unfinished reply could be sent as a comment on the post.
  const text = useTextDraft(
    () => `comment_${postId}_${replyTarget.value ? `${replyTarget.value.topLevelId}_${replyTarget.value.userId}` : ''}`,
  )

  /**
   * Sets the person to whom the user is replying, or null for a new comment. Does nothing while a comment is being
   * sent.
   */
  const setReplyTarget = (target: typeof replyTarget.value) =>
    void (operations.isRunning('comment') || (replyTarget.value = target))
  const startReply = ({ row, parent = row }: ThreadItem) =>
    setReplyTarget({ topLevelId: parent.id, userId: row.commentUserId, name: row.commentUserName || '匿名用户' })

  /** Sends the text as a comment or a reply. Then calls `onSent`, with true for a comment. */
  function sendComment(onSent: (isTopLevelComment: boolean) => void = () => {}) {
    // The check for an empty field must be inside the operation, which ignores the second tap of a double tap.
    // Otherwise that tap would find the field already empty and show the toast "请输入评论内容".
    return operations.run('comment', async () => {
      const content = text.value.trim()
      const target = replyTarget.value
      if (!content) return showToast({ title: '请输入评论内容' })
      const texts = { failed: options.failed, refused: target ? '回复失败' : '评论失败' }
      if (!(await sendOrShowError(() => addComment(postId, content, target), texts))) return
      text.value = ''
      replyTarget.value = null
      changeCommentCount(1)
      onSent(!target)
      showToast({ title: target ? '回复成功' : '评论成功', icon: 'success' })

      const parent = target && comments.items.value.find(({ id }) => isSameId(id, target.topLevelId))
      if (parent) {
        replies.showAllReplies(parent)
        comments.change(parent.id, { childCommentCount: getReplyCount(parent) + 1 })
        // Sorts by time, so that the user sees their comment. By likes it would be the last one.
      } else if (sorting.value !== 'time') sorting.value = 'time'
      else void comments.refresh()
    })
  }

  return {
    options,
    sorting,
    comments,
    replies,
    operations,
    toggleLike,
    showCommentMenu,
    replyTarget,
    text,
    setReplyTarget,
    startReply,
    sendComment,
    maxLength: MAX_LENGTH,
  }
}
export type Thread = ReturnType<typeof useCommentThread>
