import { computed, ref } from 'vue'
import { sendOrShowError } from '../../../composables/send-or-show-error'
import { useOperations } from '../../../composables/useOperations'
import { usePagedList } from '../../../composables/usePagedList'
import { useRecord } from '../../../composables/useRecord'
import { isMe, isSameId } from '../../../data/community/person'
import {
  acceptAnswer,
  getQuestion,
  listAnswers,
  type AnswerRecord,
  type QuestionRecord,
} from '../../../data/community/question'
import { setAnswerDisliked, setLiked } from '../../../data/community/reaction'
import { ENTITY } from '../../../data/general/codes'
import { createResponseCacheByKey } from '../../../services/response-cache'
import { showToast, useAskUser } from '../../../shell/overlays'

const FAILED = { failed: '操作失败，请重试', refused: '操作失败' }
const HEARTS = { liked: '❤️', unliked: '取消点赞' }

export const authorOf = ({ userId, creator }: AnswerRecord) => userId || creator
const after = (count = 0, isAdded: boolean) => Math.max(0, count + (isAdded ? 1 : -1))

/** A question with its answers, and what the reader does to them. */
export function useQuestion(id: string, obstacle: () => string) {
  const askUser = useAskUser()
  const deeds = useOperations(obstacle)
  const question = useRecord<QuestionRecord>(() => getQuestion(id), {
    cache: createResponseCacheByKey('community_questions', () => id),
  })
  const answers = usePagedList<AnswerRecord>((page) => listAnswers(id, page), {
    pageSize: 100,
    cache: createResponseCacheByKey('community_answers', () => id),
  })
  const refresh = () => Promise.all([question.refresh(), answers.refresh()])

  const isMine = computed(() => isMe(question.data.value?.creator))

  // ---- Which answer is the right one -------------------------------------------------------------------------------

  const bestId = computed(() => question.data.value?.bestAnswerId || null)
  const best = computed(() => answers.items.value.find((one) => isSameId(one.id, bestId.value)))
  const order = ref<'time' | 'like'>('time')
  const others = computed(() => {
    const list = answers.items.value.filter((one) => one !== best.value)
    return order.value === 'time' ? list : list.sort((a, b) => (b.likeCount ?? 0) - (a.likeCount ?? 0))
  })

  /** Shows the asker the page as others would see it; the backend hears nothing of it. */
  function toggleStatus() {
    const first = answers.items.value[0]
    if (bestId.value) {
      question.change({ bestAnswerId: null })
      showToast({ title: '已切换为待解决状态' })
    } else if (first) {
      question.change({ bestAnswerId: first.id })
      showToast({ title: '已切换为已解决状态', icon: 'success' })
    } else showToast({ title: '暂无回答，无法标记为已解决' })
  }

  async function accept(answer: AnswerRecord) {
    if (!deeds.ensureAllowed()) return
    const isAccepted = await askUser({
      title: '采纳答案',
      content: '确定要采纳此答案为最佳答案吗？',
      operation: () => acceptAnswer(id, answer.id),
      failed: '采纳失败，请重试',
      refused: '采纳失败',
    })
    if (!isAccepted) return
    question.change({ bestAnswerId: answer.id })
    showToast({ title: '采纳成功', icon: 'success', duration: 2000 })
    void refresh()
  }

  // ---- Likes and dislikes ------------------------------------------------------------------------------------------

  const likeQuestion = () =>
    deeds.run('question', async () => {
      const { creator, likedStatus, likeCount } = question.data.value!
      const becomes = likedStatus !== 1
      const call = () => setLiked(ENTITY.QUESTION, { id, authorId: creator }, becomes)
      if (!(await sendOrShowError(call, FAILED))) return
      question.change({ likedStatus: Number(becomes), likeCount: after(likeCount, becomes) })
      showToast({ title: becomes ? HEARTS.liked : HEARTS.unliked })
      void refresh()
    })

  const likeAnswer = (answer: AnswerRecord) =>
    deeds.run(`like ${answer.id}`, async () => {
      const becomes = answer.likedStatus !== 1
      const call = () => setLiked(ENTITY.ANSWER, { id: answer.id, authorId: authorOf(answer) }, becomes)
      if (!(await sendOrShowError(call, FAILED))) return
      const wasDisliked = becomes && answer.dislikedStatus === 1
      answers.change(answer.id, {
        likedStatus: Number(becomes),
        likeCount: after(answer.likeCount, becomes),
        ...(wasDisliked && { dislikedStatus: 0, dislikeCount: after(answer.dislikeCount, false) }),
      })
      showToast({ title: becomes ? HEARTS.liked : HEARTS.unliked })
      void answers.refresh()
    })

  const dislikeAnswer = (answer: AnswerRecord) =>
    deeds.run(`dislike ${answer.id}`, async () => {
      const becomes = answer.dislikedStatus !== 1
      const call = () => setAnswerDisliked({ id: answer.id, authorId: authorOf(answer) }, becomes)
      if (!(await sendOrShowError(call, FAILED))) return
      const wasLiked = becomes && answer.likedStatus === 1
      answers.change(answer.id, {
        dislikedStatus: Number(becomes),
        dislikeCount: after(answer.dislikeCount, becomes),
        ...(wasLiked && { likedStatus: 0, likeCount: after(answer.likeCount, false) }),
      })
      showToast({ title: becomes ? '已点踩' : '取消点踩' })
    })

  return {
    deeds,
    question,
    answers,
    refresh,
    isMine,
    bestId,
    best,
    order,
    others,
    toggleStatus,
    accept,
    likeQuestion,
    likeAnswer,
    dislikeAnswer,
  }
}
export type Question = ReturnType<typeof useQuestion>
