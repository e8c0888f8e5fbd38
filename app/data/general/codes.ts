/** Numbers and texts with a fixed meaning in the records of the app and the backend. */

/** Yes or no in a record. Yes can be true, 1, "1" or "true". */
export type Flag = boolean | number | string | null
export const isYes = (flag: unknown): boolean => [true, 1, '1', 'true'].includes(flag as Flag & {})

/** Sex of a person or an animal. */
export const SEX = { UNKNOWN: 0, MALE: 1, FEMALE: 2 } as const

/** Type of a pet, or of the pets in a space. */
export const LIFE = { ANIMAL: 1, PLANT: 2 } as const
export type LifeType = (typeof LIFE)[keyof typeof LIFE]

/** Ids of the categories of animals and plants. */
export const CATEGORY = {
  FISH: 1,
  /** Shrimps and snails. */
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

/** What the user regularly has to do with a part of a device. */
export const MAINTENANCE = { REPLACE: 1, CLEAN: 2 } as const

/** Type of an object that belongs to a space. */
export const BINDING = { PET: 1, DEVICE: 2, PRODUCT: 3 } as const
export type BindingType = (typeof BINDING)[keyof typeof BINDING]

/** What an SMS code is used for. */
export const SMS_SCENE = { SIGN_IN: 1, CHANGE_NUMBER: 2 } as const

/** What opens when the user taps an advert. */
export const ADVERT_LINK = { WEB: 1, ROUTE: 2, NONE: 4 } as const

/** Status of an invitation to a space. */
export const SHARE_STATUS = { REVOKED: 0, ACCEPTED: 1, REJECTED: 2, PENDING: 3 } as const

/** Status of a pet's cartoon picture. */
export const CARTOON_STATUS = { DRAWING: 1, DRAWN: 2 } as const

/** Type of a notice. These are the values of the backend's dictionary `system_notify_template_type`. */
export const NOTICE = { SYSTEM: 1, ACTIVITY: 2, NEWS: 3 } as const

/** Platform of an app version. Phones with HarmonyOS use the versions for Android. */
export const PLATFORM = { ANDROID: 1, IOS: 2 } as const

/** Status of an order. */
export const ORDER_STATUS = { UNPAID: 0, UNSHIPPED: 10, SHIPPING: 20, ARRIVED: 30, CANCELLED: 40 } as const

/** How a coupon changes the price: it subtracts an amount, or the user pays only a certain percentage. */
export const DISCOUNT = { AMOUNT: 1, SHARE: 2 } as const
/** Which products a coupon can be used for. */
export const COUPON_SCOPE = { EVERYTHING: 1, CATEGORIES: 2, PRODUCTS: 3 } as const
export const COUPON_STATUS = { USABLE: 1, USED: 2 } as const

/** Which products a promotion is valid for. */
export const PROMOTION_SCOPE = { LISTED: 1, EVERYTHING: 2 } as const
/** What a promotion requires: a minimum amount of money or a minimum number of pieces. */
export const PROMOTION_LIMIT = { AMOUNT: 10, PIECES: 2 } as const

/** Status of an offer in the points mall. */
export const EXCHANGE_STATUS = { COMING: 0, RUNNING: 1, OVER: 2 } as const

/** Type of a community post. */
export const POST_TYPE = { IDEA: 1, ARTICLE: 2, QUESTION: 3 } as const
const POST_PAGES: Partial<Record<number, string>> = {
  [POST_TYPE.IDEA]: 'detail',
  [POST_TYPE.ARTICLE]: 'forum-detail',
  [POST_TYPE.QUESTION]: 'question-detail',
}
/** Returns the path of the page that shows a post. */
export const buildPostPath = ({ id, type = 0 }: { id: number | string; type?: number }): string =>
  `/pagesE/community/${POST_PAGES[type] ?? POST_PAGES[POST_TYPE.IDEA]}?id=${id}`
/**
 * Whether this version of the app doesn't know the type of a post. The backend can introduce new types, and the app
 * shows them like ideas.
 */
export const isUnknownPostType = (type = 0): boolean => !!type && !POST_PAGES[type]
/** Section of a post. Articles are in the forum, all other posts are in the community. */
export const POST_MODULE = { COMMUNITY: 1, FORUM: 2 } as const

/** Type of an object that users can like. */
export const ENTITY = { POST: 1, COMMENT: 2, QUESTION: 3, ANSWER: 4 } as const

/** Status of a community activity. */
export const ACTIVITY_STATUS = { DRAFT: 0, OPEN: 1, RUNNING: 2, OVER: 3, CANCELLED: 4 } as const

/** Texts that the chat list shows for messages without text. */
export const MESSAGE_PREVIEWS: Partial<Record<string, string>> = {
  IMAGE: '[图片]',
  LIVE_PHOTO: '[视频]',
  VOICE: '[语音]',
}
