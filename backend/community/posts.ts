import type { PostDetail, PostRecord } from '../../app/data/community/post'
import { POST_MODULE, POST_TYPE } from '../../app/data/general/codes'
import { COMMUNITY } from '../../app/services/endpoints/community'
import type { UserInfo } from '../../app/data/users/user'
import {
  type RouteModule,
  type Input,
  MAX_NAME_LENGTH,
  NOT_POSSIBLE,
  ok,
  publicRoute,
  paginate,
  refuse,
  toRoutePath,
  isSameId,
  TOO_LONG_MESSAGE,
} from '../core/routes'
import { getClientId } from '../core/request-limits'
import { cachePerRecord } from '../core/cache-per-record'
import { createSearchStatistics } from './search-statistics'
import { createMarkAccess } from './marks'
import { paginateUsersOrPosts } from './people'
import { findPostCategory } from './topics'
import { type Post, findSignedInUser, createWritingAccess } from './writings'

const MAX_LENGTHS = { title: 100, idea: 500, article: 200_000, media: 20_000 }
/**
 * Matches what takes long to display: HTML tags, and text that is written from right to left. The longest normal
 * article contains about 5,000 of them. With 100,000, a phone would be busy for minutes.
 */
const SLOW_TO_RENDER = /<|[\u0590-\u08ff\u202a-\u202e]+/g
const MAX_SLOW_PARTS = 10_000
/** Bytes. A Chinese character needs three. */
const MAX_REQUEST_BYTES = 1024 * 1024

/** Lists contain only the beginning of longer texts. A hundred complete articles would take seconds to load. */
const MAX_LISTED_LENGTH = 5000
const DAY = 24 * 60 * 60_000

/** Returns the text in which a search looks for the keyword. */
const getSearchedText = cachePerRecord(({ title, content, tags = [] }: Post) =>
  [title, content.replace(/<[^<>]*>/g, ' '), ...tags].join('\n').toLowerCase(),
)

/**
 * Returns the URLs of a post's pictures. The app sends them as JSON text of a list of `{ type, url }`. Returns
 * undefined for anything else.
 */
function parsePictureUrls(media: string): string[] | undefined {
  try {
    const list = JSON.parse(media || '[]') as { type?: string; url?: string }[]
    return list.flatMap(({ type, url }) => (type === 'image' && typeof url === 'string' ? [url] : []))
  } catch {
    return undefined
  }
}

/** Routes for ideas and articles, and for lists of everything that a user has written. */
export const posts: RouteModule = ({ api, store, bus }) => {
  const writings = createWritingAccess(store)
  const marks = createMarkAccess(store)
  const searchStatistics = createSearchStatistics(store)
  const table = writings.posts

  function toPostRecord(post: Post): PostRecord {
    const { likes: _, favourites: __, views: ___, ...savedFields } = post
    const images = parsePictureUrls(post.media) ?? []
    return {
      ...savedFields,
      module: post.type === POST_TYPE.ARTICLE ? POST_MODULE.FORUM : POST_MODULE.COMMUNITY,
      images,
      coverImage: post.coverImage ?? images[0],
      creatorUser: writings.getAuthor(post.creator),
      likeCount: writings.countLikes(post),
      viewCount: writings.countViews(post),
      commentCount: writings.comments.where('postId', post.id).length,
    }
  }

  /**
   * Converts a post for a list and shortens a long text. Authors get the full text for a day, because the app compares
   * it with what it has sent.
   */
  function toListedPost(post: Post, reader?: UserInfo): PostRecord {
    const { content, creator, createTime } = post
    const isComplete = content.length <= MAX_LISTED_LENGTH || (creator === reader?.id && createTime > Date.now() - DAY)
    return toPostRecord(
      isComplete ? post : { ...post, content: content.slice(0, MAX_LISTED_LENGTH).replace(/<[^<>]*$/, '') },
    )
  }

  api.get<{ Params: { id: string } }>(toRoutePath(COMMUNITY.POST_DETAIL), publicRoute, (request) => {
    const post = writings.requirePost(request.params.id)
    const reader = findSignedInUser(request)
    if (reader) marks.setMark(reader.id, 'view', post.id, true)
    return ok<PostDetail>({
      post: toPostRecord(post),
      user: writings.getAuthor(post.creator),
      likeCount: writings.countLikes(post),
      likeStatus: marks.getMarkStatus(reader?.id, 'like', post.id),
      followStatus: marks.getMarkStatus(reader?.id, 'follow', post.creator),
      collectedCount: writings.countFavourites(post),
      collectedStatus: marks.getMarkStatus(reader?.id, 'favourite', post.id),
    })
  })

  const sortNewestFirst = (posts: Post[]) => posts.sort((a, b) => b.createTime - a.createTime)

  function getRequestedPosts(input: Input, reader?: UserInfo) {
    const userId = input.text('userId') || reader?.id || refuse(400, '参数 userId 不正确')
    // Nobody can see the favourites of another user.
    if (input.fields.collected) {
      const favourites = isSameId(userId, reader?.id) ? marks.getGivenMarks(userId, 'favourite') : []
      return favourites.flatMap(({ of: postId }) => table.get(postId) ?? [])
    }
    const type = input.number('type') ?? input.number('module')
    return sortNewestFirst(table.where('creator', userId).filter((post) => !type || post.type === type))
  }
  api.post(COMMUNITY.POST_LIST, publicRoute, (request) => {
    const { input } = request
    const reader = findSignedInUser(request)
    const found = getRequestedPosts(input, reader)
    const getPopularity = (post: Post) =>
      writings.countLikes(post) + (input.has('recommend') ? 3 * writings.countFavourites(post) : 0)
    if (input.has('recommend') || input.has('sortingFields')) found.sort((a, b) => getPopularity(b) - getPopularity(a))
    const { list, total } = paginate(found, input)
    return ok({ list: list.map((post) => toListedPost(post, reader)), total })
  })

  api.get(COMMUNITY.USER_FAVOURITE_DETAILS, ({ user, input }) => {
    const favourites = marks.getGivenMarks(user.id, 'favourite').flatMap(({ of: postId }) => table.get(postId) ?? [])
    const offset = input.number('offset') ?? 0
    const limit = Math.min(input.number('limit') ?? 10, 100)
    return ok(favourites.slice(offset, offset + limit).map((post) => toListedPost(post, user)))
  })

  api.get(COMMUNITY.SEARCH, publicRoute, (request) => {
    const { input } = request
    // The keyword must be short, because a search for a long text in a long article can take a quarter of a second.
    const keyword = input.text('keyword', MAX_NAME_LENGTH).toLowerCase()
    if (!keyword) refuse(NOT_POSSIBLE, '请输入搜索关键词')
    const hasMatchingName = (authorId: number) =>
      !!writings.getAuthor(authorId).username?.toLowerCase().includes(keyword)
    const isMatchingPost = (post: Post) =>
      post.type !== POST_TYPE.QUESTION && (getSearchedText(post).includes(keyword) || hasMatchingName(post.creator))
    const found = sortNewestFirst(table.filter(isMatchingPost))
    const isFirstPage = (input.number('current') ?? input.number('pageNo') ?? 1) === 1
    const reader = findSignedInUser(request)
    if (found.length && isFirstPage) searchStatistics.countSearch(keyword, getClientId(request))
    const rows = paginateUsersOrPosts(found, input).map((post) => toListedPost(post, reader))
    const list = rows.map((row) => ({ ...row, likedStatus: marks.getMarkStatus(reader?.id, 'like', row.id) }))
    return ok({ list, total: found.length })
  })

  api.get(COMMUNITY.SEARCH_HOT, publicRoute, ({ input }) =>
    ok(searchStatistics.getMostSearched(input.number('topN') ?? 8)),
  )

  api.post(COMMUNITY.POST_ADD, { bodyLimit: MAX_REQUEST_BYTES }, ({ user, input }) => {
    const type = input.number('type') === POST_TYPE.ARTICLE ? POST_TYPE.ARTICLE : POST_TYPE.IDEA
    const title = input.text('title', MAX_LENGTHS.title)
    const content = input.text('content', type === POST_TYPE.ARTICLE ? MAX_LENGTHS.article : MAX_LENGTHS.idea)
    const media = input.text('media', MAX_LENGTHS.media)
    const pictures = parsePictureUrls(media) ?? refuse(400, '参数 media 不正确')
    const isEmpty = type === POST_TYPE.ARTICLE ? !title || !content : !title && !content && !pictures.length
    if (isEmpty) refuse(NOT_POSSIBLE, '请填写内容')
    if ((content.match(SLOW_TO_RENDER)?.length ?? 0) > MAX_SLOW_PARTS) refuse(NOT_POSSIBLE, TOO_LONG_MESSAGE)
    const categoryPath = input.text('categoryPath')
    if (!findPostCategory(categoryPath)) refuse(NOT_POSSIBLE, '请先选择分类')
    const newPost = { ...writings.createWriting(user.id, content), type, title, media, categoryPath } as const
    return ok(table.add({ ...newPost, favourites: 0, views: 0 }).id)
  })

  bus.on('account-deleted', (userId) => {
    for (const { id } of table.where('creator', userId)) writings.removePost(id)
  })
}
