import { NOTICE } from '../../app/data/general/codes'
import type { DictItem } from '../../app/data/general/dictionary'
import { DICT } from '../../app/services/endpoints/general'
import { type Area, ok, open } from './area'

/** Creates an entry of a dictionary. `style` contains the colour and the icon with which the app shows it. */
const createItem = (value: number, label: string, style?: Record<string, string>): DictItem => ({
  value: String(value),
  label,
  cssClass: style ? JSON.stringify(style) : '',
})

/** Lists of codes with their labels, by the type that the app requests. */
const itemsByType: Record<string, DictItem[]> = {
  system_notify_template_type: [
    createItem(NOTICE.SYSTEM, '系统通知', { bgColor: '#ff8741', icon: 'ri:notification-3-line' }),
    createItem(NOTICE.ACTIVITY, '活动消息', { bgColor: '#3b82f6', icon: 'ri:gift-line' }),
    createItem(NOTICE.NEWS, '通知公告', { bgColor: '#b8b8b8', icon: 'ri:megaphone-line' }),
  ],
  opinion_feedback_scene_type: [
    createItem(1, '设备连接'),
    createItem(2, '空间与宠物'),
    createItem(3, '账号与登录'),
    createItem(4, '订单与售后'),
    createItem(5, '功能建议'),
    createItem(6, '其他问题'),
  ],
  opinion_feedback_status: [
    createItem(0, '待处理'),
    createItem(1, '处理中'),
    createItem(2, '已解决'),
    createItem(3, '已关闭'),
  ],
  share_status: [createItem(0, '已失效'), createItem(1, '已接受'), createItem(2, '已拒绝'), createItem(3, '待接受')],
  znjh_pet_catatory: [createItem(1, '动物'), createItem(2, '植物')],
  pet_catatory_outline: [
    createItem(1, '水族'),
    createItem(2, '爬宠'),
    createItem(3, '猫狗小宠'),
    createItem(4, '鸟类'),
    createItem(5, '绿植'),
  ],
}

/** Route for lists of codes with their labels, such as the types of notices. */
export const dictionaries: Area = ({ api }) => {
  api.get(DICT.LIST_BY_TYPE, open, ({ input }) => ok(itemsByType[input.text('type')] ?? []))
}
