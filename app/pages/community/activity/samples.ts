import type { ActivityRecord } from '../../../data/community/activity'

/** A sample activity. It is shown if the activity could not be loaded. */
export const SAMPLE_ACTIVITY: ActivityRecord = {
  id: 0,
  title: '春日宠物嘉年华',
  content: `带上毛孩子来草地上过一天。

10:00 签到，领取名牌
11:00 慢跑和接球
14:00 兽医咨询台开放
16:00 合影

请牵好绳子，带上水碗和拾便袋。`,
  contactInfo: '活动小组 400-000-0000',
  coverImage: '/static/banner/1.jpg',
  organizer: '春风里宠物社',
  location: '城市公园 中央草坪',
  startTime: '2024-04-15 10:00',
  endTime: '2024-04-15 18:00',
  registrationStartTime: '2024-04-01 00:00',
  registrationEndTime: '2024-04-14 23:59',
  currentParticipants: 156,
  maxParticipants: 200,
  status: 1,
  isRecommended: true,
}
