const hasCloseAction = (message: unknown) => (Object(message) as { action?: unknown }).action === 'navigateBack'

/** Whether a page in a frame asks to be closed. What it posts is one message or a list, each plain or as `data`. */
export const isCloseRequest = (postedData: unknown): boolean =>
  [postedData]
    .flat()
    .some((message) => hasCloseAction(message) || hasCloseAction((Object(message) as { data?: unknown }).data))

/** More than anybody types; the page in the frame is not ours. */
const MAX_DRAFT_LENGTH = 5000

/** What the user has typed there and not yet sent; undefined where a message does not speak of it. */
export function findDraft(message: unknown): string | undefined {
  const { draft } = Object(message) as { draft?: unknown }
  return typeof draft === 'string' ? draft.slice(0, MAX_DRAFT_LENGTH) : undefined
}
