import { COMMUNITY } from '../../services/endpoints/community'
import type { PageQuery } from '../../services/reply'
import { request } from '../../services/request'

/** Something that a user has written for the others. */
export interface PostRecord {
  id: number
  title?: string
  content?: string
  /** JSON text of a list of {type, url}. */
  media?: string
  likeCount?: number
  creatorUser?: { username?: string; headerUrl?: string }
  createTime?: number
}

/** What can be marked as a favourite. */
const POST = 1

export const listFavouritePosts = ({ pageNo, pageSize }: PageQuery) =>
  request<PostRecord[]>({
    url: COMMUNITY.USER_FAVOURITE_DETAILS,
    data: { entityType: POST, offset: (pageNo - 1) * pageSize, limit: pageSize },
  })

export const collectPost = (postId: number, collected: boolean) =>
  request({ url: COMMUNITY.POST_COLLECT, method: 'POST', data: { postId, collected } })
