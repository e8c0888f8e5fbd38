/**
 * When a tank changes its water, and how much of it. The plan keeps its weekdays and its days of the month, but only
 * those that match `repeatType` are used.
 */
export interface WaterPlan {
  /** Time of day as HH:mm. */
  time: string
  /** How much of the water is changed, such as "1/2". */
  ratio: string
  repeatType: 'week' | 'month'
  /** From 1 for Monday to 7 for Sunday. */
  weekdays: number[]
  monthdays: number[]
  enabled: boolean
}

export const weekDays = [...'一二三四五六日'].map((text, index) => ({ value: index + 1, text }))

const getSelectedDays = ({ repeatType, weekdays, monthdays }: WaterPlan) =>
  repeatType === 'week' ? weekdays : monthdays

export const hasSelectedDays = (plan: WaterPlan): boolean => getSelectedDays(plan).length > 0

/** Formats the days of a plan, for example as "周一 周三" or "每月1,15号". */
export function getRepeatText(plan: WaterPlan): string {
  const days = getSelectedDays(plan)
  if (plan.repeatType === 'week') {
    return days.length === 7 ? '每天' : days.map((day) => `周${weekDays[day - 1].text}`).join(' ')
  }
  if (!days.length) return '未设置'
  return days.length > 3 ? `每月${days.length}天` : `每月${days.join(',')}号`
}
