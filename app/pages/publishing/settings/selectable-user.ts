import type { CommunityUser, Id } from '../../../data/community/person'

/** A user in the list from which the author of a post selects who may see it, or who may not. */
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
