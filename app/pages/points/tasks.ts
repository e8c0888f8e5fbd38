/**
 * A task for which the user gets points. Which tasks are completed is fixed in this file, because the backend doesn't
 * record it yet.
 */
export interface PointTaskItem {
  id: number
  name: string
  desc: string
  points: number
  completed?: boolean
  icon: string
  colour: string
  /** Path of the page where the user can do the task. */
  page?: string
  /** Toast for a task that has no `page` yet. */
  unavailableText?: string
}

export const dailyTasks: PointTaskItem[] = [
  {
    id: 1,
    name: '每日登录',
    desc: '每天登录一次即可完成',
    points: 5,
    completed: true,
    icon: 'ri:user-3-line',
    colour: 'var(--info)',
  },
  {
    id: 2,
    name: '浏览商品',
    desc: '浏览5个商品',
    points: 10,
    icon: 'ri:eye-line',
    colour: 'var(--warn)',
    page: '/pagesH/category/category',
  },
  {
    id: 3,
    name: '发布动态',
    desc: '在社区发布1条动态',
    points: 20,
    icon: 'ri:chat-smile-3-line',
    colour: 'var(--brand)',
    page: '/pagesE/community/publish',
  },
  {
    id: 4,
    name: '分享好友',
    desc: '分享给1位好友',
    points: 15,
    icon: 'ri:share-forward-line',
    colour: 'var(--water)',
    unavailableText: '分享功能开发中',
  },
  {
    id: 5,
    name: '评论互动',
    desc: '评论5条动态',
    points: 10,
    icon: 'ri:chat-3-line',
    colour: 'var(--danger)',
    page: '/pagesE/community/search',
  },
]

const newbie = { icon: 'ri:fire-line', colour: 'var(--danger)', unavailableText: '任务功能开发中' }
export const newbieTasks: PointTaskItem[] = [
  { ...newbie, id: 101, name: '完善个人资料', desc: '上传头像并填写昵称', points: 50 },
  { ...newbie, id: 102, name: '添加第一只宠物', desc: '在我的宠物中添加宠物信息', points: 30 },
  { ...newbie, id: 103, name: '首次购物', desc: '在商城完成首次购物', points: 100 },
  { ...newbie, id: 104, name: '绑定手机号', desc: '绑定手机号获得安全保障', points: 20, completed: true },
]
