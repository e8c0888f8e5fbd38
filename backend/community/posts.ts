import type { PostDetail, PostRecord } from '../../app/data/community/post'
import { POST_MODULE, POST_TYPE } from '../../app/data/general/codes'
import { COMMUNITY } from '../../app/services/endpoints/community'
import type { UserInfo } from '../../app/data/users/user'
import {
  type Area,
  type Input,
  LONGEST_NAME,
  NOT_POSSIBLE,
  ok,
  open,
  pageOf,
  refuse,
  route,
  sameId,
  TOO_LONG,
} from '../core/area'
import { callerOf } from '../core/door'
import { perRecord } from '../core/per-record'
import { hotWordsOf } from './hot-words'
import { marksOf } from './marks'
import { currentPage } from './people'
import { findCategory } from './topics'
import { type Post, readerOf, writingsOf } from './writings'

const LONGEST = { title: 100, idea: 500, article: 200_000, media: 20_000 }
/**
 * Tags, and words that run from right to left. An article of the greatest length needs half as many; with ten times more
 * a reader's phone would be busy for minutes.
 */
const PIECE = /<|[\u0590-\u08ff\u202a-\u202e]+/g
const MOST_PIECES = 10_000
/** In bytes: a Chinese character takes three. */
const LARGEST_ARTICLE = 1024 * 1024

/** So much of a long text stands in lists: a hundred whole articles would take seconds, also on a good network. */
const LISTED = 5000
const DAY = 24 * 60 * 60_000

/** What a search finds a post by. */
const searchedOf = perRecord(({ title, content, tags = [] }: Post) =>
  [title, content.replace(/<[^<>]*>/g, ' '), ...tags].join('\n').toLowerCase(),
)

/** The pictures of a post, as its writer's app sends them: JSON text of a list of {type, url}. Undefined for any other. */
function picturesIn(media: string): string[] | undefined {
  try {
    const list = JSON.parse(media || '[]') as { type?: string; url?: string }[]
    return list.flatMap(({ type, url }) => (type === 'image' && typeof url === 'string' ? [url] : []))
  } catch {
    return undefined
  }
}

/** Ideas and articles, and lists of all that somebody has written. */
export const posts: Area = ({ api, store, bus }) => {
  const writings = writingsOf(store)
  const marks = marksOf(store)
  const words = hotWordsOf(store)
  const all = writings.posts

  function recordOf(post: Post): PostRecord {
    const { likes: _, favourites: __, views: ___, ...told } = post
    const images = picturesIn(post.media) ?? []
    return {
      ...told,
      module: post.type === POST_TYPE.ARTICLE ? POST_MODULE.FORUM : POST_MODULE.COMMUNITY,
      images,
      coverImage: post.coverImage ?? images[0],
      creatorUser: writings.person(post.creator),
      likeCount: writings.likesOf(post),
      viewCount: writings.viewsOf(post),
      commentCount: writings.comments.where('postId', post.id).length,
    }
  }

  /** The same for a list. For a day its writer gets all of it: by that the app knows again what it has sent. */
  const rowFor = (reader?: UserInfo) => (post: Post) => {
    const { content, creator, createTime } = post
    const isWhole = content.length <= LISTED || (creator === reader?.id && createTime > Date.now() - DAY)
    return recordOf(isWhole ? post : { ...post, content: content.slice(0, LISTED).replace(/<[^<>]*$/, '') })
  }

  api.get<{ Params: { id: string } }>(route(COMMUNITY.POST_DETAIL), open, (request) => {
    const post = writings.post(request.params.id)
    const reader = readerOf(request)
    if (reader) marks.set(reader.id, 'view', post.id, true)
    return ok<PostDetail>({
      post: recordOf(post),
      user: writings.person(post.creator),
      likeCount: writings.likesOf(post),
      likeStatus: marks.status(reader?.id, 'like', post.id),
      followStatus: marks.status(reader?.id, 'follow', post.creator),
      collectedCount: writings.favouritesOf(post),
      collectedStatus: marks.status(reader?.id, 'favourite', post.id),
    })
  })

  const newestFirst = (list: Post[]) => list.sort((a, b) => b.createTime - a.createTime)

  function listOf(input: Input, reader?: UserInfo) {
    const userId = input.text('userId') || reader?.id || refuse(400, '参数 userId 不正确')
    // What somebody wants to find again is for their own eyes.
    if (input.all.collected) {
      const mine = sameId(userId, reader?.id) ? marks.by(userId, 'favourite') : []
      return mine.flatMap(({ of }) => all.get(of) ?? [])
    }
    const type = input.number('type') ?? input.number('module')
    return newestFirst(all.where('creator', userId).filter((post) => !type || post.type === type))
  }
  api.post(COMMUNITY.POST_LIST, open, (request) => {
    const { input } = request
    const reader = readerOf(request)
    const found = listOf(input, reader)
    const worth = (post: Post) =>
      writings.likesOf(post) + (input.has('recommend') ? 3 * writings.favouritesOf(post) : 0)
    if (input.has('recommend') || input.has('sortingFields')) found.sort((a, b) => worth(b) - worth(a))
    const { list, total } = pageOf(found, input)
    return ok({ list: list.map(rowFor(reader)), total })
  })

  api.get(COMMUNITY.USER_FAVOURITE_DETAILS, ({ user, input }) => {
    const mine = marks.by(user.id, 'favourite').flatMap(({ of }) => all.get(of) ?? [])
    const offset = input.number('offset') ?? 0
    const limit = Math.min(input.number('limit') ?? 10, 100)
    return ok(mine.slice(offset, offset + limit).map(rowFor(user)))
  })

  api.get(COMMUNITY.SEARCH, open, (request) => {
    const { input } = request
    // To look for a long word in a long article may take a quarter of a second.
    const keyword = input.text('keyword', LONGEST_NAME).toLowerCase()
    if (!keyword) refuse(NOT_POSSIBLE, '请输入搜索关键词')
    const isBySuch = (id: number) => !!writings.person(id).username?.toLowerCase().includes(keyword)
    const finds = (post: Post) =>
      post.type !== POST_TYPE.QUESTION && (searchedOf(post).includes(keyword) || isBySuch(post.creator))
    const found = newestFirst(all.filter(finds))
    const isFirstPage = (input.number('current') ?? input.number('pageNo') ?? 1) === 1
    const reader = readerOf(request)
    if (found.length && isFirstPage) words.count(keyword, callerOf(request))
    const rows = currentPage(found, input).map(rowFor(reader))
    const list = rows.map((row) => ({ ...row, likedStatus: marks.status(reader?.id, 'like', row.id) }))
    return ok({ list, total: found.length })
  })

  api.get(COMMUNITY.SEARCH_HOT, open, ({ input }) => ok(words.hottest(input.number('topN') ?? 8)))

  api.post(COMMUNITY.POST_ADD, { bodyLimit: LARGEST_ARTICLE }, ({ user, input }) => {
    const type = input.number('type') === POST_TYPE.ARTICLE ? POST_TYPE.ARTICLE : POST_TYPE.IDEA
    const title = input.text('title', LONGEST.title)
    const content = input.text('content', type === POST_TYPE.ARTICLE ? LONGEST.article : LONGEST.idea)
    const media = input.text('media', LONGEST.media)
    const pictures = picturesIn(media) ?? refuse(400, '参数 media 不正确')
    const isEmpty = type === POST_TYPE.ARTICLE ? !title || !content : !title && !content && !pictures.length
    if (isEmpty) refuse(NOT_POSSIBLE, '请填写内容')
    if ((content.match(PIECE)?.length ?? 0) > MOST_PIECES) refuse(NOT_POSSIBLE, TOO_LONG)
    const categoryPath = input.text('categoryPath')
    if (!findCategory(categoryPath)) refuse(NOT_POSSIBLE, '请先选择分类')
    const written = { ...writings.newWriting(user.id, content), type, title, media, categoryPath } as const
    return ok(all.add({ ...written, favourites: 0, views: 0 }).id)
  })

  bus.on('account-deleted', (userId) => {
    for (const { id } of all.where('creator', userId)) writings.removePost(id)
  })
}
