import type { CategoryNode } from '../../../data/community/topic'

/** The part of a tree in which a word occurs: what has it in its name, with all below it, and what leads there. */
export function filterCategories(tree: readonly CategoryNode[], word: string): CategoryNode[] {
  const wanted = word.toLowerCase()
  return tree.flatMap((node) => {
    if (node.name.toLowerCase().includes(wanted)) return node
    const children = filterCategories(node.children ?? [], word)
    return children.length ? { ...node, children } : []
  })
}
