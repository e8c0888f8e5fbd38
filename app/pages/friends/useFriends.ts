import { sendOrShowError } from '../../composables/send-or-show-error'
import { useOperationsThatNeedSignIn } from '../../composables/useOperationsThatNeedSignIn'
import { usePagedList } from '../../composables/usePagedList'
import { useAutoRefresh } from '../../composables/useAutoRefresh'
import { addFriend, listFriendRequests, rejectFriendRequest } from '../../data/community/friend'
import { searchPeople, type CommunityUser } from '../../data/community/person'
import { createResponseCache } from '../../services/response-cache'
import { showToast, useAskUser } from '../../shell/overlays'

/**
 * Loads the friend requests and the users that match the keyword. Lets the user accept, reject and send friend
 * requests.
 */
export function useFriends(getKeyword: () => string) {
  const askUser = useAskUser()
  const operations = useOperationsThatNeedSignIn()
  const requests = usePagedList<CommunityUser>(listFriendRequests, { cache: createResponseCache('friend_requests') })
  /** If there is no keyword, the backend returns recommended users. */
  const people = usePagedList((page) => searchPeople(getKeyword(), page), { getFilters: getKeyword })
  useAutoRefresh(() => requests)

  function markAsAddedFriend({ id }: CommunityUser) {
    requests.remove(id)
    people.change(id, { hasFollowed: true })
  }

  const sendFriendRequest = (person: CommunityUser) =>
    operations.run(`friend request ${person.id}`, async () => {
      const sendRequest = () => addFriend(person.id)
      const isSent = await askUser({
        title: '添加好友',
        content: `确定要添加 ${person.username} 为好友吗？`,
        onConfirm: sendRequest,
        failed: '好友请求没有发出，请重试',
      })
      if (!isSent) return
      markAsAddedFriend(person)
      showToast({ title: '好友请求已发送', icon: 'success' })
    })

  const acceptRequest = (person: CommunityUser) =>
    operations.run(`friend request ${person.id}`, async () => {
      const texts = { loading: '处理中...', failed: '操作失败，请重试' }
      if (!(await sendOrShowError(() => addFriend(person.id), texts))) return
      markAsAddedFriend(person)
      showToast({ title: '已同意好友申请', icon: 'success' })
    })

  const rejectRequest = (person: CommunityUser) =>
    operations.run(`friend request ${person.id}`, async () => {
      const content = `确定要拒绝 ${person.username} 的好友申请吗？`
      if (!(await askUser({ title: '拒绝好友申请', content })) || !rejectFriendRequest(person)) return
      requests.remove(person.id)
      showToast({ title: '已拒绝', icon: 'success' })
    })

  return { requests, people, sendFriendRequest, acceptRequest, rejectRequest }
}
