import type { CategoryNode } from '../../../data/community/topic'

/** Returns the categories whose name contains a keyword, with all categories above and below them. */
export function filterCategories(tree: readonly CategoryNode[], keyword: string): CategoryNode[] {
  const lowerCaseKeyword = keyword.toLowerCase()
  return tree.flatMap((node) => {
    if (node.name.toLowerCase().includes(lowerCaseKeyword)) return node
    const children = filterCategories(node.children ?? [], keyword)
    return children.length ? { ...node, children } : []
  })
}
