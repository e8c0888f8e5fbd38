const isBack = (message: unknown) => (Object(message) as { action?: unknown }).action === 'navigateBack'

/** Whether a page in a frame asks to be closed. What it posts is one message or a list, each plain or as `data`. */
export const wantsBack = (posted: unknown): boolean =>
  [posted].flat().some((one) => isBack(one) || isBack((Object(one) as { data?: unknown }).data))

/** More than anybody types; the page in the frame is not ours. */
const LONGEST_DRAFT = 5000

/** What the user has typed there and not yet sent; undefined where a message does not speak of it. */
export function draftIn(message: unknown): string | undefined {
  const { draft } = Object(message) as { draft?: unknown }
  return typeof draft === 'string' ? draft.slice(0, LONGEST_DRAFT) : undefined
}
