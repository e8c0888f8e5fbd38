import { ref } from 'vue'
import type { Id } from '../../data/community/person'
import type { PostView } from '../../data/community/post-view'
import { log } from '../../shell/log'
import { onLoad } from '../../shell/page'
import { SAMPLE_POST } from './samples'

/** A post as another page may hand it over. */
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
  pictures: given.images ?? (given.image ? [given.image] : []),
  cover: '',
  time: given.publishTime || '2小时前',
  place: given.location || SAMPLE_POST.place,
  tags: given.tags ?? ['生活', '分享', '美好'],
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

/**
 * Which post the page shows. One that was handed over whole is there at once, until the backend is asked about it;
 * without any there is a sample.
 */
export function useGivenPost() {
  const id = ref<Id>('')
  let given: PostView | undefined
  onLoad((query) => {
    if (!query.id) given = query.data ? read(query.data) : SAMPLE_POST
    id.value = query.id || given!.id
  })

  function firstAnswer(): PostView | undefined {
    const answer = given
    if (id.value !== SAMPLE_POST.id) given = undefined
    return answer
  }
  return { id, firstAnswer }
}
