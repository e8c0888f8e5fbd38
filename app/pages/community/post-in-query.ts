import type { Id } from '../../data/community/person'
import type { PostView } from '../../data/community/post-view'
import { log } from '../../shell/log'
import { SAMPLE_POST } from './samples'

/** The post that a link to the post page can contain, as JSON in the parameter `data`. */
interface QueryPost {
  id?: Id
  authorId?: Id
  title?: string
  description?: string
  images?: string[]
  image?: string
  avatar?: string
  author?: string
  likes?: number
  collections?: number
  comments?: number
  publishTime?: string
  location?: string
  tags?: string[]
}

const toPostView = (queryPost: QueryPost): PostView => ({
  id: queryPost.id ?? SAMPLE_POST.id,
  authorId: queryPost.authorId ?? 0,
  author: queryPost.author ?? '',
  avatar: queryPost.avatar ?? '',
  title: queryPost.title ?? '',
  content: queryPost.description || queryPost.title || '分享一些美好的时光...',
  pictures: Array.isArray(queryPost.images) ? queryPost.images : queryPost.image ? [queryPost.image] : [],
  cover: '',
  time: queryPost.publishTime || '2小时前',
  place: queryPost.location || SAMPLE_POST.place,
  tags: Array.isArray(queryPost.tags) ? queryPost.tags : ['生活', '分享', '美好'],
  views: 0,
  likes: queryPost.likes ?? 0,
  comments: queryPost.comments ?? 0,
  favourites: queryPost.collections ?? 0,
  isLiked: false,
  isFavourite: false,
  isFollowed: false,
})

function parseQueryPost(data: string): PostView {
  try {
    const queryPost = JSON.parse(data) as QueryPost | null
    if (queryPost && typeof queryPost === 'object') return toPostView(queryPost)
  } catch (error) {
    log('warn', 'pages/community', '解析帖子数据失败:', error)
  }
  return SAMPLE_POST
}

/**
 * Returns the post from the query of the post page. Returns undefined if the query contains an `id`, because the post
 * must be loaded then. Returns a sample if the query contains neither.
 */
export function findPostInQuery({ id, data }: Record<string, string>): PostView | undefined {
  if (id) return undefined
  return data ? parseQueryPost(data) : SAMPLE_POST
}
