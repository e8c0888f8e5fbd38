import { getPictureUrls } from '../../data/community/post-pictures'
import type { PostRecord } from '../../data/community/post'
import { toPlainText } from '../../data/community/rich-content'

/** A post in the grid of a profile. */
export interface PostTile {
  id: number
  /** URL of the first picture, or "" if the post has none. */
  cover: string
  title: string
  likes: number
  type?: number
}

const toPostTile = (post: PostRecord): PostTile => ({
  id: post.id,
  cover: getPictureUrls(post.media)[0] || post.coverImage || post.images?.[0] || '',
  title: post.title || [...toPlainText(post.content ?? '')].slice(0, 30).join('') || '无标题',
  likes: post.likeCount || 0,
  type: post.type,
})
export const toPostTiles = (posts: PostRecord[]): PostTile[] => posts.map(toPostTile)
