import { onScopeDispose, reactive, watch, type Ref } from 'vue'
import type { PagedList } from '../../../composables/usePagedList'
import { listReplies, type CommentSorting, type CommentRecord } from '../../../data/community/comment'
import type { Id } from '../../../data/community/person'
import { hasSucceeded, type PageQuery } from '../../../services/reply'
import { log } from '../../../shell/log'
import type { ThreadKind } from './kinds'

/** So many are shown at first, and more with each tap. */
const STEP = 3

interface Talk {
  rows: CommentRecord[]
  /** So many are asked for at a time. */
  size: number
  /** So many of the rows are on the screen. */
  shown: number
  isLoading: boolean
  /** What it was asked for: another number of replies, or another order, makes it out of date. */
  asked: string
  /** The newest question; older answers do not count. */
  question: number
}

export const countReplies = ({ childCommentCount, replyCount }: CommentRecord): number =>
  childCommentCount ?? replyCount ?? 0

/**
 * The replies to each comment, kept by the comment's id: the list of comments may be replaced at any time. They are
 * asked for side by side, and while they are on their way the comment knows how many there will be.
 */
export function useReplies(comments: PagedList<CommentRecord>, order: Readonly<Ref<CommentSorting>>, kind: ThreadKind) {
  const talks = reactive(new Map<string, Talk>())
  const timers = new Set<ReturnType<typeof setTimeout>>()
  onScopeDispose(() => timers.forEach(clearTimeout))

  function talkOf({ id }: CommentRecord): Talk {
    const key = String(id)
    if (!talks.has(key))
      talks.set(key, { rows: [], size: kind.replies, shown: STEP, isLoading: false, asked: '', question: 0 })
    return talks.get(key)!
  }

  async function ask(comment: CommentRecord, page: PageQuery): Promise<void> {
    const talk = talkOf(comment)
    const question = ++talk.question
    talk.isLoading = true
    talk.asked = `${order.value} ${countReplies(comment)}`
    const reply = await listReplies(comment.id, page, order.value).catch((failure) => {
      log('warn', 'pages/community', '加载回复失败:', failure)
      return null
    })
    if (question !== talk.question) return
    talk.isLoading = false
    const { list, total } = (hasSucceeded(reply) && reply.data) || {}
    if (!list) return
    const known = page.pageNo === 1 ? [] : talk.rows
    const isNew = ({ id }: CommentRecord) => !known.some((one) => String(one.id) === String(id))
    talk.rows = [...known, ...list.filter(isNew)]
    if (total === undefined || total === countReplies(comment)) return
    // Others have said or removed something. Further down that may have moved a reply past this page: all are read
    // again.
    if (page.pageNo === 1) talk.asked = `${order.value} ${total}`
    comments.change(comment.id, { childCommentCount: total })
  }

  /** As many as the user has already seen, or the first ones. */
  function reload(comment: CommentRecord) {
    const { size, rows } = talkOf(comment)
    return ask(comment, { pageNo: 1, pageSize: Math.min(100, Math.max(size, rows.length)) })
  }

  watch(
    [comments.items, order],
    () => {
      for (const comment of comments.items.value)
        if (countReplies(comment) && talkOf(comment).asked !== `${order.value} ${countReplies(comment)}`)
          void reload(comment)
    },
    { immediate: true },
  )

  const shownReplies = (comment: CommentRecord) => talkOf(comment).rows.slice(0, talkOf(comment).shown)
  /** First those that are here and not shown, then those that the backend still has. */
  function hiddenCount(comment: CommentRecord): number {
    const { rows, shown } = talkOf(comment)
    const here = rows.length - shown
    return here > 0 && kind.replies > STEP ? here : Math.max(0, countReplies(comment) - Math.min(shown, rows.length))
  }

  async function showMore(comment: CommentRecord): Promise<void> {
    const talk = talkOf(comment)
    if (talk.isLoading) return
    const before = Math.min(talk.shown, talk.rows.length)
    if (talk.rows.length <= talk.shown)
      await ask(comment, { pageNo: Math.floor(talk.rows.length / talk.size) + 1, pageSize: talk.size })
    else if (kind.pause) {
      talk.isLoading = true
      await new Promise((resolve) => timers.add(setTimeout(resolve, kind.pause)))
      talk.isLoading = false
    }
    talk.shown = Math.max(talk.shown, before + STEP)
  }

  /** Whoever has just replied sees the whole talk; it is asked for with the new number of replies. */
  const reveal = (comment: CommentRecord) => void Object.assign(talkOf(comment), { size: 50, shown: Infinity })

  function change(comment: CommentRecord, id: Id, changes: Partial<CommentRecord>) {
    const talk = talkOf(comment)
    talk.rows = talk.rows.map((row) => (String(row.id) === String(id) ? { ...row, ...changes } : row))
  }
  function remove(comment: CommentRecord, id: Id) {
    const talk = talkOf(comment)
    talk.rows = talk.rows.filter((row) => String(row.id) !== String(id))
  }

  return { talkOf, shownReplies, hiddenCount, showMore, reveal, reload, change, remove }
}
