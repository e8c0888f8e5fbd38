const isBack = (message: unknown) => (Object(message) as { action?: unknown }).action === 'navigateBack'

/** Whether a page in a frame asks to be closed. What it posts is one message or a list, each plain or as `data`. */
export const wantsBack = (posted: unknown): boolean =>
  [posted].flat().some((one) => isBack(one) || isBack((Object(one) as { data?: unknown }).data))
