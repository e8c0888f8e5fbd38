import type { CommunityUser, Id } from '../../../data/community/person'

/** A user who can be selected as one of those who may or may not see a post. */
export interface SelectableUser {
  id: Id
  nickname: string
  avatar: string
  signature: string
}

export const toSelectableUser = ({ id, username, headerUrl, description }: CommunityUser): SelectableUser => ({
  id,
  nickname: username || '未知用户',
  avatar: headerUrl || '/static/cat/1.png',
  signature: description || '',
})
