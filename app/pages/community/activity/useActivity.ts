import { useOperations } from '../../../composables/useOperations'
import { usePagedList } from '../../../composables/usePagedList'
import { useRecord } from '../../../composables/useRecord'
import {
  checkRegistration,
  getActivity,
  listParticipants,
  registerForActivity,
  unregisterFromActivity,
  type ActivityParticipant,
  type ActivityRecord,
} from '../../../data/community/activity'
import { ACTIVITY_STATUS } from '../../../data/general/codes'
import { parseTime } from '../../../data/general/time-labels'
import { hasSucceeded, type ApiResponse } from '../../../services/reply'
import { createResponseCacheByKey } from '../../../services/response-cache'
import { showToast, useAskUser } from '../../../shell/overlays'

/** So many faces stand on the page; the others on a sheet. */
export const FACES = 10

async function loadActivity(id: string): Promise<ApiResponse<ActivityRecord>> {
  const [reply, check] = await Promise.all([getActivity(id), checkRegistration(id).catch(() => null)])
  if (!hasSucceeded(reply) || !reply.data) return reply
  const hasRegistered = (hasSucceeded(check) ? check.data : null) ?? reply.data.hasRegistered
  return { ...reply, data: { ...reply.data, hasRegistered } }
}

/** Why nobody can sign up any more, as its badge and its button say it; "" while there are places. */
export function closingOf(activity: ActivityRecord | null): '' | '已取消' | '已结束' | '已满员' {
  const { status, endTime, currentParticipants = 0, maxParticipants = 0 } = activity ?? {}
  if (status === ACTIVITY_STATUS.CANCELLED) return '已取消'
  const end = parseTime(endTime)?.getTime() ?? Infinity
  if (status === ACTIVITY_STATUS.OVER || end < Date.now()) return '已结束'
  return currentParticipants >= maxParticipants ? '已满员' : ''
}
/** Whoever is in may leave a full one. */
export const isIn = (activity: ActivityRecord | null): boolean =>
  !!activity?.hasRegistered && ['', '已满员'].includes(closingOf(activity))

/** A meeting, who comes, and whether the user does. */
export function useActivity(id: string, obstacle: () => string) {
  const askUser = useAskUser()
  const deeds = useOperations(obstacle)
  const activity = useRecord<ActivityRecord>(() => loadActivity(id), {
    cache: createResponseCacheByKey('community_activities', () => id),
  })
  const faces = usePagedList<ActivityParticipant>((page) => listParticipants(id, page), { pageSize: FACES })

  async function change(joins: boolean) {
    const operation = () => (joins ? registerForActivity(id) : unregisterFromActivity(id))
    const question = joins
      ? { title: '确认报名', content: '确定要报名参加这个活动吗？', operation, failed: '报名失败' }
      : {
          title: '提示',
          content: '您已报名该活动，是否要取消报名？',
          confirmText: '取消报名',
          confirmColor: '#ff6b6b',
          operation,
          failed: '取消报名失败',
        }
    if (!(await askUser(question))) return void activity.refresh()
    const { currentParticipants = 0 } = activity.data.value ?? {}
    activity.change({
      hasRegistered: joins,
      currentParticipants: Math.max(0, currentParticipants + (joins ? 1 : -1)),
    })
    await faces.refresh()
    showToast({ title: joins ? '报名成功' : '已取消报名', icon: 'success' })
  }

  function joinActivity() {
    if (!deeds.ensureAllowed()) return
    const isJoined = isIn(activity.data.value)
    const closing = closingOf(activity.data.value)
    if (closing && !isJoined) showToast({ title: `活动${closing}` })
    else void change(!isJoined)
  }

  return { activity, faces, joinActivity }
}
