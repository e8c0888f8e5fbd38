import { computed, ref } from 'vue'
import { sendOrShowError } from '../../../composables/send-or-show-error'
import { useOperationsThatNeedSignIn } from '../../../composables/useOperationsThatNeedSignIn'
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
import { createKeyedResponseCache } from '../../../services/response-cache'
import { showToast, useAskUser } from '../../../shell/overlays'
import { SAMPLE_READ_ONLY_REASON, useSampleFallback } from '../useSampleFallback'
import { SAMPLE_QUESTION } from './samples'

const ERROR_TEXTS = { failed: '操作失败，请重试', refused: '操作失败' }
const LIKE_TOASTS = { liked: '❤️', unliked: '取消点赞' }

export const getAuthorId = ({ userId, creator }: AnswerRecord) => userId || creator
const getNewReactionCount = (count = 0, isAdded: boolean) => Math.max(0, count + (isAdded ? 1 : -1))

/**
 * Loads a question and its answers. Lets the user like them, and choose the best answer to their own question.
 * `sourceOrSample` contains a sample question if the real one could not be loaded.
 */
export function useDiscussion(id: string) {
  const askUser = useAskUser()
  const question = useRecord<QuestionRecord>(() => getQuestion(id), {
    cache: createKeyedResponseCache('community_questions', () => id),
  })
  const { isSample, sourceOrSample } = useSampleFallback(question, SAMPLE_QUESTION, '加载失败，显示演示数据')
  const operations = useOperationsThatNeedSignIn(() => (isSample.value ? SAMPLE_READ_ONLY_REASON : ''))
  const answers = usePagedList<AnswerRecord>((page) => listAnswers(id, page), {
    pageSize: 100,
    cache: createKeyedResponseCache('community_answers', () => id),
  })
  const refreshQuestionAndAnswers = () => Promise.all([question.refresh(), answers.refresh()])

  const isMine = computed(() => isMe(question.data.value?.creator))

  // ---- The best answer ----------------------------------------------------------------------------------------------

  const bestAnswerId = computed(() => question.data.value?.bestAnswerId || null)
  const bestAnswer = computed(() => answers.items.value.find((answer) => isSameId(answer.id, bestAnswerId.value)))
  const sorting = ref<'time' | 'like'>('time')
  const otherAnswers = computed(() => {
    const list = answers.items.value.filter((answer) => answer !== bestAnswer.value)
    return sorting.value === 'time' ? list : list.sort((a, b) => (b.likeCount ?? 0) - (a.likeCount ?? 0))
  })

  /**
   * Shows the user's own question as solved or as open, so that they can see both versions of the page. The backend is
   * not informed, so the real state returns when the question is loaded again.
   */
  function toggleDisplayedSolvedStatus() {
    const first = answers.items.value[0]
    if (bestAnswerId.value) {
      question.change({ bestAnswerId: null })
      showToast({ title: '已切换为待解决状态' })
    } else if (first) {
      question.change({ bestAnswerId: first.id })
      showToast({ title: '已切换为已解决状态', icon: 'success' })
    } else showToast({ title: '暂无回答，无法标记为已解决' })
  }

  async function acceptAsBest(answer: AnswerRecord) {
    if (!operations.ensureOperationAllowed()) return
    const sendAcceptance = () => acceptAnswer(id, answer.id)
    const isAccepted = await askUser({
      title: '采纳答案',
      content: '确定要采纳此答案为最佳答案吗？',
      onConfirm: sendAcceptance,
      failed: '采纳失败，请重试',
      refused: '采纳失败',
    })
    if (!isAccepted) return
    question.change({ bestAnswerId: answer.id })
    showToast({ title: '采纳成功', icon: 'success', duration: 2000 })
    void refreshQuestionAndAnswers()
  }

  // ---- Likes and dislikes -------------------------------------------------------------------------------------------

  const likeQuestion = () =>
    operations.run('question', async () => {
      const { creator, likedStatus, likeCount } = question.data.value!
      const willBeLiked = likedStatus !== 1
      const sendQuestionLike = () => setLiked(ENTITY.QUESTION, { id, authorId: creator }, willBeLiked)
      if (!(await sendOrShowError(sendQuestionLike, ERROR_TEXTS))) return
      question.change({ likedStatus: Number(willBeLiked), likeCount: getNewReactionCount(likeCount, willBeLiked) })
      showToast({ title: willBeLiked ? LIKE_TOASTS.liked : LIKE_TOASTS.unliked })
      void refreshQuestionAndAnswers()
    })

  const likeAnswer = (answer: AnswerRecord) =>
    operations.run(`like ${answer.id}`, async () => {
      const willBeLiked = answer.likedStatus !== 1
      const sendAnswerLike = () =>
        setLiked(ENTITY.ANSWER, { id: answer.id, authorId: getAuthorId(answer) }, willBeLiked)
      if (!(await sendOrShowError(sendAnswerLike, ERROR_TEXTS))) return
      const wasDisliked = willBeLiked && answer.dislikedStatus === 1
      answers.change(answer.id, {
        likedStatus: Number(willBeLiked),
        likeCount: getNewReactionCount(answer.likeCount, willBeLiked),
        ...(wasDisliked && { dislikedStatus: 0, dislikeCount: getNewReactionCount(answer.dislikeCount, false) }),
      })
      showToast({ title: willBeLiked ? LIKE_TOASTS.liked : LIKE_TOASTS.unliked })
      void answers.refresh()
    })

  const dislikeAnswer = (answer: AnswerRecord) =>
    operations.run(`dislike ${answer.id}`, async () => {
      const willBeDisliked = answer.dislikedStatus !== 1
      const sendAnswerDislike = () =>
        setAnswerDisliked({ id: answer.id, authorId: getAuthorId(answer) }, willBeDisliked)
      if (!(await sendOrShowError(sendAnswerDislike, ERROR_TEXTS))) return
      const wasLiked = willBeDisliked && answer.likedStatus === 1
      answers.change(answer.id, {
        dislikedStatus: Number(willBeDisliked),
        dislikeCount: getNewReactionCount(answer.dislikeCount, willBeDisliked),
        ...(wasLiked && { likedStatus: 0, likeCount: getNewReactionCount(answer.likeCount, false) }),
      })
      showToast({ title: willBeDisliked ? '已点踩' : '取消点踩' })
    })

  return {
    operations,
    question,
    isSample,
    sourceOrSample,
    answers,
    refreshQuestionAndAnswers,
    isMine,
    bestAnswerId,
    bestAnswer,
    sorting,
    otherAnswers,
    toggleDisplayedSolvedStatus,
    acceptAsBest,
    likeQuestion,
    likeAnswer,
    dislikeAnswer,
  }
}
export type Discussion = ReturnType<typeof useDiscussion>
