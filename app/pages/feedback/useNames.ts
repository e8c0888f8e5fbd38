import { onLoad } from '../../shell/page'
import { shallowRef } from 'vue'
import type { FeedbackRecord } from '../../data/users/feedback'
import { $getDictBatch } from '../../services/dictionary'

const SCENE_TYPES = 'opinion_feedback_scene_type'
const STATUSES = 'opinion_feedback_status'

/** What the codes of a feedback are called. */
export function useNames() {
  const dictionaries = shallowRef<Awaited<ReturnType<typeof $getDictBatch>>>({})
  onLoad(async () => void (dictionaries.value = await $getDictBatch([SCENE_TYPES, STATUSES])))

  const labelOf = (type: string, code: unknown) =>
    dictionaries.value[type]?.find(({ value }) => value === String(code))?.label
  return {
    sceneName: ({ sceneTypeName, sceneType }: FeedbackRecord) =>
      sceneTypeName || labelOf(SCENE_TYPES, sceneType) || '其他问题',
    statusName: ({ statusName, status }: FeedbackRecord) => statusName || labelOf(STATUSES, status) || '未知状态',
  }
}

/** By status: waiting, in work, solved, closed. */
const LOOKS = [
  { icon: 'ri:information-line', colour: 'var(--soft)' },
  { icon: 'ri:more-fill', colour: 'var(--warn-deep)' },
  { icon: 'ri:checkbox-line', colour: 'var(--deep)' },
  { icon: 'ri:close-line', colour: 'var(--danger-deep)' },
]
export const lookOf = ({ status }: FeedbackRecord) => LOOKS[Number(status)] ?? LOOKS[0]
