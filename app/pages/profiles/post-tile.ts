import { getPictureUrls } from '../../data/community/post-pictures'
import type { PostRecord } from '../../data/community/post'
import { toPlainText } from '../../data/community/rich-content'

/** A post as a profile shows it. */
export interface PostTile {
  id: number
  /** "" when it has no picture. */
  cover: string
  title: string
  likes: number
  type?: number
}

export const tileOf = (post: PostRecord): PostTile => ({
  id: post.id,
  cover: getPictureUrls(post.media)[0] || post.coverImage || post.images?.[0] || '',
  title: post.title || [...toPlainText(post.content ?? '')].slice(0, 30).join('') || '无标题',
  likes: post.likeCount || 0,
  type: post.type,
})
