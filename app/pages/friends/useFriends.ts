import { sendOrShowError } from '../../composables/send-or-show-error'
import { useOperations } from '../../composables/useOperations'
import { usePagedList } from '../../composables/usePagedList'
import { useAutoRefresh } from '../../composables/useAutoRefresh'
import { addFriend, listFriendRequests, rejectFriendRequest } from '../../data/community/friend'
import { searchPeople, type CommunityUser } from '../../data/community/person'
import { createResponseCache } from '../../services/response-cache'
import { showToast, useAskUser } from '../../shell/overlays'

/** Who wants to be a friend, whom the search has found, and what the user decides about them. */
export function useFriends(keyword: () => string) {
  const askUser = useAskUser()
  const { run } = useOperations()
  const requests = usePagedList<CommunityUser>(listFriendRequests, { cache: createResponseCache('friend_requests') })
  /** Without a word the backend tells whom the user may like. */
  const people = usePagedList((page) => searchPeople(keyword(), page), { dependsOn: keyword })
  useAutoRefresh(() => requests)

  function noteFriend({ id }: CommunityUser) {
    requests.remove(id)
    people.change(id, { hasFollowed: true })
  }

  const add = (person: CommunityUser) =>
    run(`decide ${person.id}`, async () => {
      const isSent = await askUser({
        title: '添加好友',
        content: `确定要添加 ${person.username} 为好友吗？`,
        operation: () => addFriend(person.id),
        failed: '好友请求没有发出，请重试',
      })
      if (!isSent) return
      noteFriend(person)
      showToast({ title: '好友请求已发送', icon: 'success' })
    })

  const acceptRequest = (person: CommunityUser) =>
    run(`decide ${person.id}`, async () => {
      const texts = { loading: '处理中...', failed: '操作失败，请重试' }
      if (!(await sendOrShowError(() => addFriend(person.id), texts))) return
      noteFriend(person)
      showToast({ title: '已同意好友申请', icon: 'success' })
    })

  const rejectRequest = (person: CommunityUser) =>
    run(`decide ${person.id}`, async () => {
      const content = `确定要拒绝 ${person.username} 的好友申请吗？`
      if (!(await askUser({ title: '拒绝好友申请', content })) || !rejectFriendRequest(person)) return
      requests.remove(person.id)
      showToast({ title: '已拒绝', icon: 'success' })
    })

  return { requests, people, add, acceptRequest, rejectRequest }
}
