import { onLoad } from '../../shell/page'
import { shallowRef } from 'vue'
import type { FeedbackRecord } from '../../data/users/feedback'
import { $getDictBatch } from '../../services/dictionary'

const PROBLEM_TYPES = 'opinion_feedback_scene_type'
const STATUSES = 'opinion_feedback_status'

/** Provides the names of a feedback's problem type and status. */
export function useFeedbackLabels() {
  const dictionaries = shallowRef<Awaited<ReturnType<typeof $getDictBatch>>>({})
  onLoad(async () => void (dictionaries.value = await $getDictBatch([PROBLEM_TYPES, STATUSES])))

  const findDictionaryLabel = (type: string, code: unknown) =>
    dictionaries.value[type]?.find(({ value }) => value === String(code))?.label
  return {
    getProblemTypeName: ({ sceneTypeName, sceneType }: FeedbackRecord) =>
      sceneTypeName || findDictionaryLabel(PROBLEM_TYPES, sceneType) || '其他问题',
    getStatusName: ({ statusName, status }: FeedbackRecord) =>
      statusName || findDictionaryLabel(STATUSES, status) || '未知状态',
  }
}

/** One style for each status: waiting, in progress, solved and closed. */
const STATUS_STYLES = [
  { icon: 'ri:information-line', colour: 'var(--soft)' },
  { icon: 'ri:more-fill', colour: 'var(--warn-deep)' },
  { icon: 'ri:checkbox-line', colour: 'var(--deep)' },
  { icon: 'ri:close-line', colour: 'var(--danger-deep)' },
]
export const getStatusStyle = ({ status }: FeedbackRecord) => STATUS_STYLES[Number(status)] ?? STATUS_STYLES[0]
