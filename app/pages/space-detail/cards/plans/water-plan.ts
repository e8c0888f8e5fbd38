/** When water is changed, and how much. Both lists of days stay, whichever counts. */
export interface WaterPlan {
  /** HH:mm */
  time: string
  /** Part of the water. */
  ratio: string
  repeatType: 'week' | 'month'
  /** 1 is Monday. */
  weekdays: number[]
  monthdays: number[]
  enabled: boolean
}

export const weekDays = [...'一二三四五六日'].map((text, index) => ({ value: index + 1, text }))

const daysOf = ({ repeatType, weekdays, monthdays }: WaterPlan) => (repeatType === 'week' ? weekdays : monthdays)

export const isRepeated = (plan: WaterPlan): boolean => daysOf(plan).length > 0

/** "周一 周三", "每月1,15号" */
export function getRepeatText(plan: WaterPlan): string {
  const days = daysOf(plan)
  if (plan.repeatType === 'week') {
    return days.length === 7 ? '每天' : days.map((day) => `周${weekDays[day - 1].text}`).join(' ')
  }
  if (!days.length) return '未设置'
  return days.length > 3 ? `每月${days.length}天` : `每月${days.join(',')}号`
}
