import type { Id } from '../../data/community/person'
import { buildPostPath } from '../../data/general/codes'
import { showToast } from '../../shell/overlays'
import { closePage, pageStack, redirectTo, topPage, type OpenPage } from '../../shell/page-stack'

const PUBLISH_PAGE = 'pagesE/community/publish'

/**
 * Opens a published post. It replaces the page on which it was written, and the page on which the user chose what to
 * publish.
 */
export async function openPublishedPost(page: OpenPage, post: { id?: Id; type: number }): Promise<void> {
  showToast({ title: '发布成功', icon: 'success' })
  // Only closes the page if the user has already opened another one, or if the id of the post is unknown, because some
  // backends don't return it.
  if (!post.id || topPage() !== page) return closePage(page, 1500)
  const pageBelow = pageStack.at(-2)
  if (pageBelow?.route === PUBLISH_PAGE) await closePage(pageBelow)
  await redirectTo(buildPostPath({ id: post.id, type: post.type })).catch(() => closePage(page))
}
