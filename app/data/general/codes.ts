/** What the app and the backend write into records for each other. */

/** Records say yes as true, 1, "1" or "true". */
export type Flag = boolean | number | string | null
export const isYes = (flag: unknown): boolean => [true, 1, '1', 'true'].includes(flag as Flag & {})

/** Of people and animals. */
export const SEX = { UNKNOWN: 0, MALE: 1, FEMALE: 2 } as const

/** What a pet is, and for what a space is made. */
export const LIFE = { ANIMAL: 1, PLANT: 2 } as const
export type LifeType = (typeof LIFE)[keyof typeof LIFE]

/** The categories of animals and plants. */
export const CATEGORY = {
  FISH: 1,
  /** And snails. */
  SHRIMPS: 2,
  TURTLES: 3,
  LIZARDS: 4,
  CATS: 5,
  DOGS: 6,
  RABBITS: 7,
  HAMSTERS: 8,
  BIRDS: 9,
  FOLIAGE: 10,
  SUCCULENTS: 11,
  FLOWERS: 12,
  SHADE_PLANTS: 13,
  HERBS: 14,
  WATER_PLANTS: 15,
} as const

/** What has to be done again and again with a part of a device. */
export const UPKEEP = { REPLACE: 1, CLEAN: 2 } as const

/** What is bound to a space. */
export const BINDING = { PET: 1, DEVICE: 2, PRODUCT: 3 } as const
export type BindingType = (typeof BINDING)[keyof typeof BINDING]

/** What an SMS code is for. */
export const SMS_SCENE = { SIGN_IN: 1, CHANGE_NUMBER: 2 } as const

/** Where an advert leads. */
export const ADVERT_LINK = { WEB: 1, ROUTE: 2, NONE: 4 } as const

/** What became of the invitation into a space. */
export const SHARE_STATUS = { REVOKED: 0, ACCEPTED: 1, REJECTED: 2, PENDING: 3 } as const

/** How far a pet's cartoon picture is. */
export const CARTOON = { DRAWING: 1, DRAWN: 2 } as const

/** Kinds of notice, the values of the dictionary `system_notify_template_type`. */
export const NOTICE = { SYSTEM: 1, ACTIVITY: 2, NEWS: 3 } as const

/** Kinds of phones, as versions of the app are published for them. HarmonyOS takes those for Android. */
export const PLATFORM = { ANDROID: 1, IOS: 2 } as const

/** How an order stands. */
export const ORDER_STATUS = { UNPAID: 0, UNSHIPPED: 10, SHIPPING: 20, ARRIVED: 30, CANCELLED: 40 } as const

/** A coupon takes off an amount, or leaves a share of the price to be paid. */
export const DISCOUNT = { AMOUNT: 1, SHARE: 2 } as const
/** What it can be used for. */
export const COUPON_SCOPE = { EVERYTHING: 1, CATEGORIES: 2, PRODUCTS: 3 } as const
export const COUPON_STATUS = { USABLE: 1, USED: 2 } as const

/** What a promotion holds for, and by what its limits are counted. */
export const PROMOTED = { LISTED: 1, EVERYTHING: 2 } as const
export const PROMOTED_BY = { AMOUNT: 10, PIECES: 2 } as const

/** How an offer of the points mall stands. */
export const EXCHANGE_STATUS = { COMING: 0, RUNNING: 1, OVER: 2 } as const

/** What users write for each other. */
export const POST_TYPE = { IDEA: 1, ARTICLE: 2, QUESTION: 3 } as const
const POST_PAGES: Partial<Record<number, string>> = {
  [POST_TYPE.IDEA]: 'detail',
  [POST_TYPE.ARTICLE]: 'forum-detail',
  [POST_TYPE.QUESTION]: 'question-detail',
}
/** The page on which a post opens as what it is. */
export const pageOfPost = ({ id, type = 0 }: { id: number | string; type?: number }): string =>
  `/pagesE/community/${POST_PAGES[type] ?? POST_PAGES[POST_TYPE.IDEA]}?id=${id}`
/** Phones keep an old app for long, while the service learns new kinds: they open as ideas. */
export const isNewKindOfPost = (type = 0): boolean => !!type && !POST_PAGES[type]
/** Where it stands: articles in the forum, all else in the community. */
export const POST_MODULE = { COMMUNITY: 1, FORUM: 2 } as const

/** The numbers of what can be liked. */
export const ENTITY = { POST: 1, COMMENT: 2, QUESTION: 3, ANSWER: 4 } as const

/** How a meeting of the community stands. */
export const ACTIVITY_STATUS = { DRAFT: 0, OPEN: 1, RUNNING: 2, OVER: 3, CANCELLED: 4 } as const

/** What stands for a message that is no text, in lists. */
export const MESSAGE_PREVIEWS: Partial<Record<string, string>> = {
  IMAGE: '[图片]',
  LIVE_PHOTO: '[视频]',
  VOICE: '[语音]',
}
