import { formatCount } from '../../../data/community/labels'

/** Settings in which the comments on articles differ from those on posts. */
export interface ThreadOptions {
  timeFormat: 'post' | 'article'
  title: string
  formatCommentCount: (count: number) => string
  pageSize: number
  canSort: boolean
  /** Number of replies to load at once. Three of them are visible at first, and each tap on "more" shows three more. */
  replyPageSize: number
  formatMoreRepliesLabel: (count: number) => string
  /**
   * Replies that are already loaded appear this many milliseconds after a tap on "more". Meanwhile a loading state is
   * shown.
   */
  showMoreDelay: number
  copiedText: string
  /** Whose comments the menu offers to delete. With "all", the backend decides whether the user may do it. */
  deletableComments: 'own' | 'all'
  placeholder: string
  failed: string
}

export const POST_THREAD_OPTIONS: ThreadOptions = {
  timeFormat: 'post',
  title: '评论',
  formatCommentCount: formatCount,
  pageSize: 10,
  canSort: true,
  replyPageSize: 3,
  formatMoreRepliesLabel: (count) => `展开 ${count} 条回复`,
  showMoreDelay: 0,
  copiedText: '已复制',
  deletableComments: 'own',
  placeholder: '说点什么...',
  failed: '发布失败，请重试',
}

export const ARTICLE_THREAD_OPTIONS: ThreadOptions = {
  timeFormat: 'article',
  title: '全部评论',
  formatCommentCount: (count) => `(${count})`,
  pageSize: 20,
  canSort: false,
  replyPageSize: 50,
  formatMoreRepliesLabel: (count) => `加载更多回复 (${count})`,
  showMoreDelay: 300,
  copiedText: '复制成功',
  deletableComments: 'all',
  placeholder: '写下你的评论...',
  failed: '评论失败，请重试',
}
