import type { Id } from '../../data/community/person'
import { buildPostPath } from '../../data/general/codes'
import { showToast } from '../../shell/overlays'
import { closePage, pageStack, redirectTo, topPage, type OpenPage } from '../../shell/page-stack'

const CHOICE_PAGE = 'pagesE/community/publish'

/** What was written takes the place of the page on which it was, and of the choice before that. */
export async function showPublished(page: OpenPage, post: { id?: Id; type: number }): Promise<void> {
  showToast({ title: '发布成功', icon: 'success' })
  // Not every backend tells the id; and whoever looks at another page by now is not led away from it.
  if (!post.id || topPage() !== page) return closePage(page, 1500)
  const beneath = pageStack.at(-2)
  if (beneath?.route === CHOICE_PAGE) await closePage(beneath)
  await redirectTo(buildPostPath({ id: post.id, type: post.type })).catch(() => closePage(page))
}
