import type { CommunityUser, Id } from '../../../data/community/person'

/** Somebody for whom a post can be shown or hidden. */
export interface SelectableUser {
  id: Id
  nickname: string
  avatar: string
  signature: string
}

export const selectableUser = ({ id, username, headerUrl, description }: CommunityUser): SelectableUser => ({
  id,
  nickname: username || '未知用户',
  avatar: headerUrl || '/static/cat/1.png',
  signature: description || '',
})
