import { formatCount } from '../../../data/community/labels'

/** Where the comments on articles differ from those on posts. */
export interface ThreadKind {
  time: 'post' | 'article'
  title: string
  count: (count: number) => string
  pageSize: number
  hasOrders: boolean
  /** So many replies come at once; three are shown, then three more with each tap. */
  replies: number
  moreReplies: (count: number) => string
  /** ms until they appear. */
  pause: number
  copied: string
  /** Offers to delete what others have said, too; the backend decides. */
  offersDeletion: 'own' | 'all'
  placeholder: string
  failed: string
}

export const ON_POST: ThreadKind = {
  time: 'post',
  title: '评论',
  count: formatCount,
  pageSize: 10,
  hasOrders: true,
  replies: 3,
  moreReplies: (count) => `展开 ${count} 条回复`,
  pause: 0,
  copied: '已复制',
  offersDeletion: 'own',
  placeholder: '说点什么...',
  failed: '发布失败，请重试',
}

export const ON_ARTICLE: ThreadKind = {
  time: 'article',
  title: '全部评论',
  count: (count) => `(${count})`,
  pageSize: 20,
  hasOrders: false,
  replies: 50,
  moreReplies: (count) => `加载更多回复 (${count})`,
  pause: 300,
  copied: '复制成功',
  offersDeletion: 'all',
  placeholder: '写下你的评论...',
  failed: '评论失败，请重试',
}
