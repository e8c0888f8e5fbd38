import type { Id } from '../../data/community/person'
import type { PostView } from '../../data/community/post-view'
import { log } from '../../shell/log'
import { SAMPLE_POST } from './samples'

/** A post as another page, or a link from anywhere, may hand it over. */
interface GivenPost {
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

const viewOf = (given: GivenPost): PostView => ({
  id: given.id ?? SAMPLE_POST.id,
  authorId: given.authorId ?? 0,
  author: given.author ?? '',
  avatar: given.avatar ?? '',
  title: given.title ?? '',
  content: given.description || given.title || '分享一些美好的时光...',
  pictures: Array.isArray(given.images) ? given.images : given.image ? [given.image] : [],
  cover: '',
  time: given.publishTime || '2小时前',
  place: given.location || SAMPLE_POST.place,
  tags: Array.isArray(given.tags) ? given.tags : ['生活', '分享', '美好'],
  views: 0,
  likes: given.likes ?? 0,
  comments: given.comments ?? 0,
  favourites: given.collections ?? 0,
  isLiked: false,
  isFavourite: false,
  isFollowed: false,
})

function read(data: string): PostView {
  try {
    const given = JSON.parse(data) as GivenPost | null
    if (given && typeof given === 'object') return viewOf(given)
  } catch (error) {
    log('warn', 'pages/community', '解析帖子数据失败:', error)
  }
  return SAMPLE_POST
}

/** The post that a page's query hands over whole. Without that and without an id there is a sample. */
export function givenPost({ id, data }: Record<string, string>): PostView | undefined {
  if (id) return undefined
  return data ? read(data) : SAMPLE_POST
}
