import type { AnswerRecord, QuestionRecord } from '../../../data/community/question'

/** A sample question. It is shown with `SAMPLE_ANSWERS` if the question could not be loaded. */
export const SAMPLE_QUESTION: QuestionRecord = {
  id: 0,
  title: '刚到家的小猫一直躲在床底下，正常吗？',
  content: '昨天接回来的，三个月大。水和粮都放在旁边，半夜好像出来吃过一点，人一靠近就缩回去。',
  userName: '新手铲屎官',
  userAvatar: '/static/cat/1.png',
  createTime: '2小时前',
  viewCount: 156,
  likeCount: 23,
}

const createSampleAnswer = (
  id: number,
  userName: string,
  createTime: string,
  [likeCount, dislikeCount]: [number, number],
  face: number,
  content: string,
): AnswerRecord => ({
  id,
  userName,
  createTime,
  likeCount,
  dislikeCount,
  userAvatar: `/static/cat/${face}.png`,
  content,
})

export const SAMPLE_ANSWERS = [
  createSampleAnswer(
    1,
    '三花一家',
    '1小时前',
    [45, 2],
    2,
    '很正常。给它三天，别掏，别喊。你坐在地上看书，它会自己过来闻你。',
  ),
  createSampleAnswer(2, '夜班猫奴', '30分钟前', [12, 1], 3, '放一件你穿过的衣服在床底，它睡在上面就算认识你了。'),
  createSampleAnswer(3, '阿橘', '15分钟前', [8, 0], 1, '只要吃喝拉撒都有，就不用担心。超过一天不吃再去看医生。'),
]
