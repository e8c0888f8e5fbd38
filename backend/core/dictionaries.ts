import { NOTICE } from '../../app/data/general/codes'
import type { DictItem } from '../../app/data/general/dictionary'
import { DICT } from '../../app/services/endpoints/general'
import { type Area, ok, open } from './area'

const item = (value: number, label: string, hints?: Record<string, string>): DictItem => ({
  value: String(value),
  label,
  cssClass: hints ? JSON.stringify(hints) : '',
})

const content: Record<string, DictItem[]> = {
  system_notify_template_type: [
    item(NOTICE.SYSTEM, '系统通知', { bgColor: '#ff8741', icon: 'ri:notification-3-line' }),
    item(NOTICE.ACTIVITY, '活动消息', { bgColor: '#3b82f6', icon: 'ri:gift-line' }),
    item(NOTICE.NEWS, '通知公告', { bgColor: '#b8b8b8', icon: 'ri:megaphone-line' }),
  ],
  opinion_feedback_scene_type: [
    item(1, '设备连接'),
    item(2, '空间与宠物'),
    item(3, '账号与登录'),
    item(4, '订单与售后'),
    item(5, '功能建议'),
    item(6, '其他问题'),
  ],
  opinion_feedback_status: [item(0, '待处理'), item(1, '处理中'), item(2, '已解决'), item(3, '已关闭')],
  share_status: [item(0, '已失效'), item(1, '已接受'), item(2, '已拒绝'), item(3, '待接受')],
  znjh_pet_catatory: [item(1, '动物'), item(2, '植物')],
  pet_catatory_outline: [item(1, '水族'), item(2, '爬宠'), item(3, '猫狗小宠'), item(4, '鸟类'), item(5, '绿植')],
}

export const dictionaries: Area = ({ api }) => {
  api.get(DICT.LIST_BY_TYPE, open, ({ input }) => ok(content[input.text('type')] ?? []))
}
