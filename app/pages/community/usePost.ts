import { computed, watch } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { useOperations } from '../../composables/useOperations'
import { useRecord } from '../../composables/useRecord'
import { withoutOfflineToasts } from '../../composables/useAutoRefresh'
import { getFollowStatus, isMe, type Id } from '../../data/community/person'
import { loadPost, type PostView } from '../../data/community/post-view'
import { setPostFavorite, setLiked } from '../../data/community/reaction'
import { ENTITY } from '../../data/general/codes'
import { hasSucceeded } from '../../services/reply'
import { createResponseCacheByKey } from '../../services/response-cache'
import { showToast, type ToastOptions } from '../../shell/overlays'
import { SAMPLE_POST } from './samples'

const FAILED = '操作失败，请重试'

/** A post, an article or a page of knowledge, and what its reader does to it. */
export function usePost(
  id: Id,
  /** `given` stands in for the backend's first answer, a sample for every one. */
  { given, obstacle }: { given?: PostView; obstacle?: () => string } = {},
) {
  let isAsked = false
  async function ask() {
    const isGiven = given && (!isAsked || given.id === SAMPLE_POST.id)
    isAsked = true
    return isGiven ? { code: 0, data: given } : loadPost(id)
  }
  const post = useRecord<PostView>(ask, { cache: createResponseCacheByKey('community_posts', () => String(id)) })
  const deeds = useOperations(obstacle)

  const isOwn = computed(() => isMe(post.data.value?.authorId))
  const isFollowed = computed({
    get: () => !!post.data.value?.isFollowed,
    set: (isFollowed) => post.change({ isFollowed }),
  })
  watch(post.data, async (now) => {
    if (!now?.authorId || now.isFollowed !== undefined || isOwn.value) return
    const reply = await getFollowStatus(now.authorId).catch(() => null)
    if (hasSucceeded(reply) && post.data.value?.authorId === now.authorId) isFollowed.value = !!reply.data
  })

  /** The heart changes once the backend has agreed. */
  const toggleLike = (tell: { liked?: ToastOptions; unliked?: ToastOptions } = {}) =>
    deeds.run('like', async () => {
      const { likes, isLiked } = post.data.value!
      if (await sendOrShowError(() => setLiked(ENTITY.POST, post.data.value!, !isLiked), { failed: FAILED })) {
        post.change({ isLiked: !isLiked, likes: Math.max(0, likes + (isLiked ? -1 : 1)) })
        const toast = isLiked ? tell.unliked : tell.liked
        if (toast) showToast(toast)
      }
      // After a failure, too: the post may be gone.
      void withoutOfflineToasts(post.refresh)
    })

  /** The star changes with the tap, and back when the backend refuses. */
  const toggleCollection = () =>
    deeds.run('favourite', async () => {
      const { isFavourite, favourites } = post.data.value!
      post.change({ isFavourite: !isFavourite, favourites: Math.max(0, favourites + (isFavourite ? -1 : 1)) })
      const isDone = await sendOrShowError(() => setPostFavorite(post.data.value!, !isFavourite), { failed: FAILED })
      if (isDone) showToast({ title: isFavourite ? '取消收藏' : '收藏成功', icon: 'success' })
      else post.change({ isFavourite, favourites })
      // After a lost answer only the backend knows.
      void withoutOfflineToasts(post.refresh)
    })

  return { post, deeds, isOwn, isFollowed, toggleLike, toggleCollection }
}
