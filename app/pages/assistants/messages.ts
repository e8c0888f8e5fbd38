const hasCloseAction = (message: unknown) => (Object(message) as { action?: unknown }).action === 'navigateBack'

/**
 * Whether the page in an iframe has asked to be closed. It can send a single message or a list, and may put each
 * message into a `data` field.
 */
export const isCloseRequest = (postedData: unknown): boolean =>
  [postedData]
    .flat()
    .some((message) => hasCloseAction(message) || hasCloseAction((Object(message) as { data?: unknown }).data))

/** Longer drafts are cut off, because the page in the iframe could send any amount of text. */
const MAX_DRAFT_LENGTH = 5000

/**
 * Returns the unsent text that the page in the iframe has reported. Returns undefined if the message contains no draft.
 */
export function findPostedDraft(message: unknown): string | undefined {
  const { draft } = Object(message) as { draft?: unknown }
  return typeof draft === 'string' ? draft.slice(0, MAX_DRAFT_LENGTH) : undefined
}
