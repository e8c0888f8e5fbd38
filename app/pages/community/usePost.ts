import { computed, watch } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { useOperationsThatNeedSignIn } from '../../composables/useOperationsThatNeedSignIn'
import { useRecord } from '../../composables/useRecord'
import { withoutOfflineToasts } from '../../composables/useAutoRefresh'
import { getFollowStatus, isMe, type Id } from '../../data/community/person'
import { loadPost, type PostView } from '../../data/community/post-view'
import { setPostFavorite, setLiked } from '../../data/community/reaction'
import { ENTITY } from '../../data/general/codes'
import { hasSucceeded } from '../../services/reply'
import { createKeyedResponseCache } from '../../services/response-cache'
import { showToast, type ToastOptions } from '../../shell/overlays'
import { SAMPLE_POST } from './samples'

const FAILED = '操作失败，请重试'

/** Loads a post, an article or a knowledge article, and provides the user's reactions to it. */
export function usePost(
  id: Id,
  /**
   * `postInQuery` is a post that the page has received in its query. It is shown at first without a request to the
   * backend. The sample post is never requested, because the backend doesn't know it. `getReadOnlyReason` returns why
   * the user can't react to the post, or "".
   */
  { postInQuery, getReadOnlyReason }: { postInQuery?: PostView; getReadOnlyReason?: () => string } = {},
) {
  let hasRequested = false
  async function getPostFromQueryOrBackend() {
    const usesQueryPost = postInQuery && (!hasRequested || postInQuery.id === SAMPLE_POST.id)
    hasRequested = true
    return usesQueryPost ? { code: 0, data: postInQuery } : loadPost(id)
  }
  const post = useRecord<PostView>(getPostFromQueryOrBackend, {
    cache: createKeyedResponseCache('community_posts', () => String(id)),
  })
  const operations = useOperationsThatNeedSignIn(getReadOnlyReason)

  const isOwn = computed(() => isMe(post.data.value?.authorId))
  const updateShownFollowStatus = (isFollowed: boolean) => post.change({ isFollowed })
  const isFollowed = computed({ get: () => !!post.data.value?.isFollowed, set: updateShownFollowStatus })
  /** Loads whether the user follows the author, if the record of the post doesn't contain this. */
  async function loadFollowStatus() {
    const loadedPost = post.data.value
    if (!loadedPost?.authorId || loadedPost.isFollowed !== undefined || isOwn.value) return
    const reply = await getFollowStatus(loadedPost.authorId).catch(() => null)
    if (hasSucceeded(reply) && post.data.value?.authorId === loadedPost.authorId) isFollowed.value = !!reply.data
  }
  watch(post.data, loadFollowStatus)

  /** Adds or removes the user's like. The heart changes after the backend has accepted it. */
  const toggleLike = (toasts: { liked?: ToastOptions; unliked?: ToastOptions } = {}) =>
    operations.run('like', async () => {
      const { likes, isLiked } = post.data.value!
      if (await sendOrShowError(() => setLiked(ENTITY.POST, post.data.value!, !isLiked), { failed: FAILED })) {
        post.change({ isLiked: !isLiked, likes: Math.max(0, likes + (isLiked ? -1 : 1)) })
        const toast = isLiked ? toasts.unliked : toasts.liked
        if (toast) showToast(toast)
      }
      // Reloads the post even after an error, because it may have been deleted.
      void withoutOfflineToasts(post.refresh)
    })

  /**
   * Adds the post to the user's favourites, or removes it. The star changes at once, and changes back if the request
   * fails.
   */
  const toggleCollection = () =>
    operations.run('favourite', async () => {
      const { isFavourite, favourites } = post.data.value!
      post.change({ isFavourite: !isFavourite, favourites: Math.max(0, favourites + (isFavourite ? -1 : 1)) })
      const isDone = await sendOrShowError(() => setPostFavorite(post.data.value!, !isFavourite), { failed: FAILED })
      if (isDone) showToast({ title: isFavourite ? '取消收藏' : '收藏成功', icon: 'success' })
      else post.change({ isFavourite, favourites })
      // Reloads the post, because only the backend knows the result if its reply was lost.
      void withoutOfflineToasts(post.refresh)
    })

  return { post, operations, isOwn, isFollowed, toggleLike, toggleCollection }
}
