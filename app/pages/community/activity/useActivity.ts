import { useOperationsThatNeedSignIn } from '../../../composables/useOperationsThatNeedSignIn'
import { usePagedList } from '../../../composables/usePagedList'
import { useRecord } from '../../../composables/useRecord'
import {
  getRegistrationStatus,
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
import { createKeyedResponseCache } from '../../../services/response-cache'
import { showToast, useAskUser } from '../../../shell/overlays'
import { SAMPLE_READ_ONLY_REASON, useSampleFallback } from '../useSampleFallback'
import { SAMPLE_ACTIVITY } from './samples'

/**
 * Number of participants whose avatars are shown on the page of an activity. `ParticipantSheet` shows all participants.
 */
export const MAX_AVATARS = 10

async function loadActivity(id: string): Promise<ApiResponse<ActivityRecord>> {
  const [reply, check] = await Promise.all([getActivity(id), getRegistrationStatus(id).catch(() => null)])
  if (!hasSucceeded(reply) || !reply.data) return reply
  const hasRegistered = (hasSucceeded(check) ? check.data : null) ?? reply.data.hasRegistered
  return { ...reply, data: { ...reply.data, hasRegistered } }
}

/**
 * Returns why users can't sign up for an activity any more, as the text for its badge and its button. Returns "" if
 * they can.
 */
export function getClosedReason(activity: ActivityRecord | null): '' | '已取消' | '已结束' | '已满员' {
  const { status, endTime, currentParticipants = 0, maxParticipants = 0 } = activity ?? {}
  if (status === ACTIVITY_STATUS.CANCELLED) return '已取消'
  const endTimestamp = parseTime(endTime)?.getTime() ?? Infinity
  if (status === ACTIVITY_STATUS.OVER || endTimestamp < Date.now()) return '已结束'
  return currentParticipants >= maxParticipants ? '已满员' : ''
}
/**
 * Whether the user has signed up for an activity and can still cancel. This is also possible if the activity is full.
 */
export const hasActiveRegistration = (activity: ActivityRecord | null): boolean =>
  !!activity?.hasRegistered && ['', '已满员'].includes(getClosedReason(activity))

/**
 * Loads an activity and its first participants. Lets the user sign up or cancel. `sourceOrSample` contains a sample
 * activity if the real one could not be loaded.
 */
export function useActivity(id: string) {
  const askUser = useAskUser()
  const activity = useRecord<ActivityRecord>(() => loadActivity(id), {
    cache: createKeyedResponseCache('community_activities', () => id),
  })
  const { isSample, sourceOrSample } = useSampleFallback(activity, SAMPLE_ACTIVITY, '加载失败，显示演示数据')
  const operations = useOperationsThatNeedSignIn(() => (isSample.value ? SAMPLE_READ_ONLY_REASON : ''))
  const firstParticipants = usePagedList<ActivityParticipant>((page) => listParticipants(id, page), {
    pageSize: MAX_AVATARS,
  })

  async function askAndChangeRegistration(shouldJoin: boolean) {
    const sendRegistration = () => (shouldJoin ? registerForActivity(id) : unregisterFromActivity(id))
    const question = shouldJoin
      ? { title: '确认报名', content: '确定要报名参加这个活动吗？', onConfirm: sendRegistration, failed: '报名失败' }
      : {
          title: '提示',
          content: '您已报名该活动，是否要取消报名？',
          confirmText: '取消报名',
          confirmColor: '#ff6b6b',
          onConfirm: sendRegistration,
          failed: '取消报名失败',
        }
    if (!(await askUser(question))) return void activity.refresh()
    const { currentParticipants = 0 } = activity.data.value ?? {}
    activity.change({
      hasRegistered: shouldJoin,
      currentParticipants: Math.max(0, currentParticipants + (shouldJoin ? 1 : -1)),
    })
    await firstParticipants.refresh()
    showToast({ title: shouldJoin ? '报名成功' : '已取消报名', icon: 'success' })
  }

  function joinActivity() {
    if (!operations.ensureOperationAllowed()) return
    const isJoined = hasActiveRegistration(activity.data.value)
    const closedReason = getClosedReason(activity.data.value)
    if (closedReason && !isJoined) showToast({ title: `活动${closedReason}` })
    else void askAndChangeRegistration(!isJoined)
  }

  return { isSample, sourceOrSample, firstParticipants, joinActivity }
}
