/** `code` for a record that was deleted or that the user may no longer see. The app removes it from the screen. */
export const GONE = 404
/** `code` for a daily limit that was reached. The app retries some of these requests later by itself. */
export const USED_UP = 429

export const UPLOAD = {
  FILE: '/app-api/infra/file/upload',
} as const

export const FILE = {
  UPLOAD: '/app-api/infra/file/upload',
} as const

/** Usage events of the tracker. */
export const USER_TRACK = {
  SEND: '/app-api/system/user-track/send',
} as const

/** Dictionaries: lists of values with their labels, such as the types of notices. */
export const DICT = {
  LIST_BY_TYPE: '/app-api/system/dict-data/type',
} as const

/** Provinces, cities and districts as a tree. */
export const AREA = {
  TREE: '/app-api/system/area/tree',
} as const
