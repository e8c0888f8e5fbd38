import { onScopeDispose, reactive, watch, type Ref } from 'vue'
import type { PagedList } from '../../../composables/usePagedList'
import { listReplies, type CommentSorting, type CommentRecord } from '../../../data/community/comment'
import type { Id } from '../../../data/community/person'
import { hasSucceeded, type PageQuery } from '../../../services/reply'
import { log } from '../../../shell/log'
import type { ThreadOptions } from './thread-options'

/** Number of replies that are visible at first. Each tap on "more" shows the same number again. */
const REPLIES_PER_STEP = 3

interface ReplyList {
  rows: CommentRecord[]
  /** Number of replies to request at once. */
  pageSize: number
  /** Number of visible rows. */
  visibleCount: number
  isLoading: boolean
  /** Sorting and number of replies at the last request. If one of them has changed, the replies are loaded again. */
  requestedFor: string
  /** Number of the latest request. Replies to earlier requests are ignored. */
  requestNumber: number
}

export const getReplyCount = ({ childCommentCount, replyCount }: CommentRecord): number =>
  childCommentCount ?? replyCount ?? 0

/**
 * Loads the replies to all comments of a list that have any. The replies are stored by the id of their comment, because
 * the list of comments can be replaced by a new one at any time.
 */
export function useReplies(
  comments: PagedList<CommentRecord>,
  sorting: Readonly<Ref<CommentSorting>>,
  options: ThreadOptions,
) {
  const replyLists = reactive(new Map<string, ReplyList>())
  const timers = new Set<ReturnType<typeof setTimeout>>()
  onScopeDispose(() => timers.forEach(clearTimeout))

  function getReplyList({ id }: CommentRecord): ReplyList {
    const commentId = String(id)
    if (!replyLists.has(commentId))
      replyLists.set(commentId, {
        rows: [],
        pageSize: options.replyPageSize,
        visibleCount: REPLIES_PER_STEP,
        isLoading: false,
        requestedFor: '',
        requestNumber: 0,
      })
    return replyLists.get(commentId)!
  }

  async function requestReplies(comment: CommentRecord, page: PageQuery): Promise<void> {
    const replyList = getReplyList(comment)
    const requestNumber = ++replyList.requestNumber
    replyList.isLoading = true
    replyList.requestedFor = `${sorting.value} ${getReplyCount(comment)}`
    const reply = await listReplies(comment.id, page, sorting.value).catch((error) => {
      log('warn', 'pages/community', '加载回复失败:', error)
      return null
    })
    if (requestNumber !== replyList.requestNumber) return
    replyList.isLoading = false
    const { list, total } = (hasSucceeded(reply) && reply.data) || {}
    if (!list) return
    const previousRows = page.pageNo === 1 ? [] : replyList.rows
    const isNewReply = ({ id }: CommentRecord) => !previousRows.some((row) => String(row.id) === String(id))
    replyList.rows = [...previousRows, ...list.filter(isNewReply)]
    if (total === undefined || total === getReplyCount(comment)) return
    // Other users have added or deleted replies. When the comment gets the new number of replies,
    // `loadRepliesOfChangedComments` loads its replies again. This isn't necessary if the first page has just been
    // loaded, so `requestedFor` gets the new number too.
    if (page.pageNo === 1) replyList.requestedFor = `${sorting.value} ${total}`
    comments.change(comment.id, { childCommentCount: total })
  }

  /** Loads the first replies to a comment. If more are already loaded, loads all of these again. */
  function reloadReplies(comment: CommentRecord) {
    const { pageSize: size, rows } = getReplyList(comment)
    return requestReplies(comment, { pageNo: 1, pageSize: Math.min(100, Math.max(size, rows.length)) })
  }

  /** Loads the replies to all comments whose number of replies or whose sorting has changed since the last request. */
  function loadRepliesOfChangedComments() {
    for (const comment of comments.items.value)
      if (getReplyCount(comment) && getReplyList(comment).requestedFor !== `${sorting.value} ${getReplyCount(comment)}`)
        void reloadReplies(comment)
  }
  watch([comments.items, sorting], loadRepliesOfChangedComments, { immediate: true })

  const getVisibleReplies = (comment: CommentRecord) =>
    getReplyList(comment).rows.slice(0, getReplyList(comment).visibleCount)
  /**
   * Returns how many replies the button "more" stands for: those that are loaded but hidden, or else those that are not
   * loaded yet.
   */
  function countHiddenReplies(comment: CommentRecord): number {
    const { rows, visibleCount } = getReplyList(comment)
    const hiddenLoadedCount = rows.length - visibleCount
    return hiddenLoadedCount > 0 && options.replyPageSize > REPLIES_PER_STEP
      ? hiddenLoadedCount
      : Math.max(0, getReplyCount(comment) - Math.min(visibleCount, rows.length))
  }

  async function showMoreReplies(comment: CommentRecord): Promise<void> {
    const replyList = getReplyList(comment)
    if (replyList.isLoading) return
    const previousCount = Math.min(replyList.visibleCount, replyList.rows.length)
    if (replyList.rows.length <= replyList.visibleCount)
      await requestReplies(comment, {
        pageNo: Math.floor(replyList.rows.length / replyList.pageSize) + 1,
        pageSize: replyList.pageSize,
      })
    else if (options.showMoreDelay) {
      replyList.isLoading = true
      await new Promise((resolve) => timers.add(setTimeout(resolve, options.showMoreDelay)))
      replyList.isLoading = false
    }
    replyList.visibleCount = Math.max(replyList.visibleCount, previousCount + REPLIES_PER_STEP)
  }

  /**
   * Makes all replies to a comment visible, so that the user sees the reply that they have just written. It doesn't
   * load them: `loadRepliesOfChangedComments` does that as soon as the comment has a new number of replies.
   */
  const showAllReplies = (comment: CommentRecord) =>
    void Object.assign(getReplyList(comment), { pageSize: 50, visibleCount: Infinity })

  function changeReply(comment: CommentRecord, replyId: Id, changes: Partial<CommentRecord>) {
    const replyList = getReplyList(comment)
    replyList.rows = replyList.rows.map((row) => (String(row.id) === String(replyId) ? { ...row, ...changes } : row))
  }
  function removeReply(comment: CommentRecord, replyId: Id) {
    const replyList = getReplyList(comment)
    replyList.rows = replyList.rows.filter((row) => String(row.id) !== String(replyId))
  }

  return {
    getReplyList,
    getVisibleReplies,
    countHiddenReplies,
    showMoreReplies,
    showAllReplies,
    reloadReplies,
    changeReply,
    removeReply,
  }
}
