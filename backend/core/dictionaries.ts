import { NOTICE } from '../../app/data/general/codes'
import type { DictItem } from '../../app/data/general/dictionary'
import { DICT } from '../../app/services/endpoints/general'
import { type RouteModule, ok, publicRoute } from './routes'

/** Creates an entry of a dictionary. `style` contains the colour and the icon with which the app shows it. */
const createDictItem = (value: number, label: string, style?: Record<string, string>): DictItem => ({
  value: String(value),
  label,
  cssClass: style ? JSON.stringify(style) : '',
})

/** Lists of codes with their labels, by the type that the app requests. */
const itemsByType: Record<string, DictItem[]> = {
  system_notify_template_type: [
    createDictItem(NOTICE.SYSTEM, '系统通知', { bgColor: '#ff8741', icon: 'ri:notification-3-line' }),
    createDictItem(NOTICE.ACTIVITY, '活动消息', { bgColor: '#3b82f6', icon: 'ri:gift-line' }),
    createDictItem(NOTICE.NEWS, '通知公告', { bgColor: '#b8b8b8', icon: 'ri:megaphone-line' }),
  ],
  opinion_feedback_scene_type: [
    createDictItem(1, '设备连接'),
    createDictItem(2, '空间与宠物'),
    createDictItem(3, '账号与登录'),
    createDictItem(4, '订单与售后'),
    createDictItem(5, '功能建议'),
    createDictItem(6, '其他问题'),
  ],
  opinion_feedback_status: [
    createDictItem(0, '待处理'),
    createDictItem(1, '处理中'),
    createDictItem(2, '已解决'),
    createDictItem(3, '已关闭'),
  ],
  share_status: [
    createDictItem(0, '已失效'),
    createDictItem(1, '已接受'),
    createDictItem(2, '已拒绝'),
    createDictItem(3, '待接受'),
  ],
  znjh_pet_catatory: [createDictItem(1, '动物'), createDictItem(2, '植物')],
  pet_catatory_outline: [
    createDictItem(1, '水族'),
    createDictItem(2, '爬宠'),
    createDictItem(3, '猫狗小宠'),
    createDictItem(4, '鸟类'),
    createDictItem(5, '绿植'),
  ],
}

/** Route for lists of codes with their labels, such as the types of notices. */
export const dictionaries: RouteModule = ({ api }) => {
  api.get(DICT.LIST_BY_TYPE, publicRoute, ({ input }) => ok(itemsByType[input.text('type')] ?? []))
}
