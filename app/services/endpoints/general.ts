/** The code of an answer about what is no longer there, or no longer for this user: the app takes it from the screen. */
export const GONE = 404
/** The same about what works again tomorrow: the app then goes on by itself where it can. */
export const USED_UP = 429

/** File upload. */
export const UPLOAD = {
  FILE: '/app-api/infra/file/upload',
} as const

/** File upload. */
export const FILE = {
  UPLOAD: '/app-api/infra/file/upload',
} as const

/** Usage events of the tracker. */
export const USER_TRACK = {
  SEND: '/app-api/system/user-track/send',
} as const

/** Backend dictionaries. */
export const DICT = {
  LIST_BY_TYPE: '/app-api/system/dict-data/type',
} as const

/** The region tree. */
export const AREA = {
  TREE: '/app-api/system/area/tree',
} as const
