/**
 * The paths of the backend, by group and key. They are sent exactly as written, odd spellings included; placeholders in
 * braces are filled by `fillPath`.
 */
export const API_ENDPOINTS = {
  /** Usage events of the tracker. */
  USER_TRACK: {
    SEND: '/app-api/system/user-track/send',
  },
  /** File upload. */
  UPLOAD: {
    FILE: '/app-api/infra/file/upload',
  },
  /** Sign-in, tokens and the user's own account. */
  AUTH: {
    LOGIN: '/app-api/member/auth/login',
    PHONE_LOGIN: '/app-api/member/auth/sms-login',
    SOCIAL_LOGIN_FOR_BIND: '/app-api/member/auth/social-login-for-bind',
    SOCIAL_LOGIN_AND_BIND: '/app-api/member/auth/social-login-and-bind',
    WEIXIN_MINI_APP_LOGIN: '/app-api/member/auth/weixin-mini-app-login',
    SEND_SMS: '/app-api/member/auth/send-sms-code',
    LOGOUT: '/app-api/member/auth/logout',
    REFRESH_TOKEN: '/app-api/member/auth/refresh-token',
    USER_INFO: '/app-api/member/user/get',
    USER_BASIC_INFO: '/app-api/member/user/getbasic',
    USER_PROFILE: '/app-api/community/user/profile/{userId}',
    UPDATE_USER_INFO: '/app-api/member/user/update',
    UPDATE_PASSWORD: '/app-api/member/user/update-password',
    UPDATE_MOBILE: '/app-api/member/user/update-mobile',
    DELETE_USER: '/app-api/member/user/delete',
  },
  /** File upload. */
  FILE: {
    UPLOAD: '/app-api/infra/file/upload',
  },
  /** Pets and plants, categories, varieties, knowledge, growth records, form fields, the questionnaire and the personality test. */
  PET: {
    PAGE: '/app-api/pet/pet/page',
    GET: '/app-api/pet/pet/get',
    CREATE: '/app-api/pet/pet/create',
    UPDATE: '/app-api/pet/pet/update',
    UPDATE_CARTOON: '/app-api/pet/pet/update-cartoon',
    DELETE: '/app-api/pet/pet/delete',
    GET_PET_FORBIND: '/app-api/pet/space/get-pet-forbind',
    CATEGORY_GET: '/app-api/pet/catatory/get',
    CATEGORY_PAGE: '/app-api/pet/catatory/page',
    CATEGORY_WITH_KNOWLEDGE: '/app-api/pet/catatory/with-knowledge',
    CATEGORY_SPACE_TEMPLATES: '/app-api/pet/catatory/spacetemplates',
    GET_TEMPLATES_BYDEVICE: '/app-api/pet/space/get-template-bydevice',
    CATEGORY_SPACE_CLASS: '/app-api/pet/catatory/get_space_clss',
    VARIETY_PAGE: '/app-api/pet/variety/page',
    HOME_INFO: '/app-api/pet/pet/getHomeInfo',
    KNOWLEDGE_SEARCH: '/app-api/pet/knowledge/search',
    KNOWLEDGE_GET: '/app-api/pet/knowledge/get',
    GROWTH_CREATE: '/app-api/pet/growth/create',
    GROWTH_UPDATE: '/app-api/pet/growth/update',
    GROWTH_DELETE: '/app-api/pet/growth/delete/{id}',
    GROWTH_PAGE: '/app-api/pet/growth/page',
    GROWTH_DETAIL: '/app-api/pet/growth/detail/{id}',
    GROWTH_SUMMARY: '/app-api/pet/growth/getSummery',
    GROWTH_YEAR_SUMMARY: '/app-api/pet/growth/getYearSummery',
    GROWTH_TYPE: '/app-api/pet/app-growthtypes/page',
    GROWTH_GET_CHART: '/app-api/pet/growth/get-chart',
    WEIGHT_GET: '/app-api/pet/weight/get',
    FORM_FIELD: '/app-api/pet/pet/form-field',
    FORM_DATA: '/app-api/pet/pet/form-data',
    LOAD_PROJECT: '/app-api/pet/pet/loadProject',
    GET_AI_ADVICE: '/app-api/pet/pet/getAiAdvice',
    GET_AI_ADVICE_STREAM: '/app-api/pet/pet/getAiAdviceSteam',
    GET_PET_PERSONALITY: '/app-api/pet/pet/get-pet-personality',
    GET_MY_ANSWER: '/app-api/pet/pet/getMyAnswerForProject',
    SAVE_ANSWER: '/app-api/pet/pet/saveAnswer',
    LIST: '/pet/list',
    ADD: '/pet/add',
  },
  /** Pet albums. */
  PET_ALBUM: {
    CREATE: '/app-api/pet/album/create',
    GET: '/app-api/pet/album/get',
    PAGE: '/app-api/pet/album/page',
    UPDATE: '/app-api/pet/album/update',
    DELETE: '/app-api/pet/album/delete',
    UPDATE_ALBUM: '/app-api/pet/album-photos/update',
  },
  /** Pet photos. */
  PET_PHOTO: {
    CREATE: '/app-api/pet/photos/create',
    GET: '/app-api/pet/photos/get',
    PAGE: '/app-api/pet/photos/page',
    ALBUM_PHOTOS: '/app-api/pet/photos/album-photos',
    UPDATE: '/app-api/pet/photos/update',
    DELETE: '/app-api/pet/photos/delete',
  },
  /** Spaces, what is bound to them, favourites, cartoon pictures, stickers and scene templates. */
  PET_SPACE: {
    PAGE: '/app-api/pet/space/page',
    GETSHARE: '/app-api/pet/space/get-all',
    GET_MY_SPACE: '/app-api/pet/space/get-my-all',
    GET_FOR_BIND: '/app-api/pet/space/get-for-bind',
    CREATE: '/app-api/pet/space/create',
    CREATEFORDEVICE: '/app-api/pet/space/create-for-device',
    UPDATE: '/app-api/pet/space/update',
    UPDATE_CARTOON: '/app-api/pet/space/update-cartoon',
    DELETE: '/app-api/pet/space/delete',
    GET: '/app-api/pet/space/get',
    GET_BIND: '/app-api/pet/space/getbind',
    CREATE_BIND: '/app-api/pet/space/createBind',
    UPDATE_BIND: '/app-api/pet/space/updateBind',
    GET_DEVICE_FOR_BIND: '/app-api/pet/space/getdeviceforbind',
    FAVORITE: '/app-api/pet/space/{spaceId}/favorite',
    IMG2IMG: '/app-api/pet/space/img2img',
    ASYNC_IMG2IMG: '/app-api/pet/space/img2img-async',
    SEL_IMG_TASK: '/app-api/pet/space/img-task/{taskId}',
    GET_SCENE_TEMPLATE: '/app-api/pet/space/get-scene-template',
    GET_SCENE_TEMPLATE_TASK: '/app-api/pet/space/get-scene-task',
    MEME_GENERATE: '/app-api/pet/coze/get-agent-img',
    DELETE_BIND: '/app-api/pet/space/deleteBind',
    INVITED_DELETE: '/app-api/pet/space/share/delforreceiver/{spaceId}',
  },
  /** Sharing of spaces. */
  PET_SPACE_SHARE: {
    LIST: '/app-api/pet/space/share/list',
    CREATE: '/app-api/pet/space/share',
    RECEIVED_LIST: '/app-api/pet/space/received_share/list',
    EDIT: '/app-api/pet/space/share/edit',
    INFO: '/app-api/pet/space/share/info',
    ACCEPT: '/app-api/pet/space/share/accept',
    WX_INFO: '/app-api/pet/space/share/wxinfo',
    REVOKE: '/app-api/pet/space/share/revoke',
    DELETE: '/app-api/pet/space/share/delete',
  },
  /** Older plant paths. */
  PLANT: {
    LIST: '/plant/list',
    ADD: '/plant/add',
    UPDATE: '/plant/update',
    DELETE: '/plant/delete',
  },
  /** Older shop paths. */
  SHOP: {
    PRODUCTS: '/shop/products',
    PRODUCT_DETAIL: '/shop/product',
    CATEGORIES: '/shop/categories',
  },
  /** Shop products. */
  PRODUCT_SPU: {
    LIST_BY_IDS: '/app-api/product/spu/list-by-ids',
    PAGE: '/app-api/product/spu/page',
    GET_DETAIL: '/app-api/product/spu/get-detail',
  },
  /** Payment channels. */
  PAY_CHANNEL: {
    GET: '/app-api/pay/channel/get',
    LIST: '/app-api/pay/channel/list',
  },
  /** Product reviews. */
  PRODUCT_COMMENT: {
    PAGE: '/app-api/product/comment/page',
  },
  /** Banners. */
  BANNER: {
    LIST: '/app-api/promotion/banner/list',
  },
  /** Older order paths. */
  ORDER: {
    LIST: '/order/list',
    CREATE: '/order/create',
    DETAIL: '/order/detail',
    CANCEL: '/order/cancel',
  },
  /** Orders. */
  TRADE_ORDER: {
    PAGE: '/app-api/trade/order/page',
    GET_DETAIL: '/app-api/trade/order/get-detail',
    GET_ITEM: '/app-api/trade/order/item/get',
  },
  /** Device instances, their properties, functions, logs and firmware. */
  DEVICE: {
    MODEL_NAMES: '/app-api/pet/product-model/get-all-map',
    BIND: '/app-api/iot/device/bind',
    /** Whether a device is in the network, also before it is bound. */
    ONLINE: '/app-api/iot/device/online',
    RENAME: '/app-api/iot/device/{deviceId}/rename',
    DELETE: '/app-api/iot/device/delete/{deviceId}',
    QUERY: '/app-api/iot/device/instance/_query',
    DETAIL: '/app-api/iot/device/instance/{id}/detail',
    STATE: '/app-api/iot/device/instance/{id}/state',
    STATE_DETAIL: '/app-api/iot/device/instance/state-detail',
    PROPERTIES: '/app-api/iot/device/instance/{deviceId}/properties/latest',
    PROPERTY_BATCH_QUERY: '/app-api/iot/device/property/batchquery',
    PROPERTY_SET: '/app-api/iot/device/{deviceId}/property/set',
    PROPERTY_HISTORY: '/app-api/iot/device/properties/history',
    PROPERTY_AGG_BY_TYPE: '/app-api/iot/device/{deviceId}/properties/agg/bytype',
    PROPERTY_AGG_MULTI: '/app-api/iot/device/{deviceId}/properties/agg/bytypemutil',
    FUNCTION: '/app-api/iot/device/instance/{deviceId}/function/{functionId}',
    GET_WS_TOKEN: '/app-api/iot/device/getwstoken',
    GET_PRODUCT: '/app-api/iot/device/product/{id}',
    LOGS_QUERY: '/app-api/iot/device/logs/query',
    LOGS_AGG_QUERY: '/app-api/iot/device/{deviceId}/logs/aggquery',
    CHECK_UPDATE: '/app-api/iot/device/check-available-update',
    CONFIRM_UPGRADE: '/app-api/iot/device/corfirm-upgrade',
  },
  /** Smart scenes. */
  SCENE: {
    LIST: '/app-api/iot/scene/list',
    GET: '/app-api/iot/scene/get',
    CREATE: '/app-api/iot/scene/create',
    UPDATE: '/app-api/iot/scene/update',
    DELETE: '/app-api/iot/scene/delete',
    ENABLE: '/app-api/iot/scene/enablescene',
    GET_ACTIONS: '/app-api/iot/scene/getactions',
    BIND_ACTION: '/app-api/iot/scene/bindactions',
    REMOVE_ACTION: '/app-api/iot/scene/removeactions',
  },
  /** Actions of smart scenes. */
  SCENE_ACTION: {
    PAGE: '/app-api/iot/scene/action/page',
    CREATE: '/app-api/iot/scene/action/create',
    UPDATE: '/app-api/iot/scene/action/update',
    DELETE: '/app-api/iot/scene/action/delete',
    GET: '/app-api/iot/scene/action/get',
  },
  /** Agreements. */
  AGREEMENT: {
    LATEST: '/app-api/member/app/agreement/latest',
  },
  /** Feedback. */
  OPINION_FEEDBACK: {
    CREATE: '/app-api/member/app/opinion-feedback/create',
    PAGE: '/app-api/member/app/opinion-feedback/page',
    GET: '/app-api/member/app/opinion-feedback/get',
  },
  /** Delivery addresses. */
  ADDRESS: {
    LIST: '/app-api/member/address/list',
    GET: '/app-api/member/address/get',
    CREATE: '/app-api/member/address/create',
    UPDATE: '/app-api/member/address/update',
    DELETE: '/app-api/member/address/delete',
  },
  /** Favourite products. */
  FAVORITE: {
    PAGE: '/app-api/product/favorite/page',
    ADD: '/app-api/product/favorite/create',
    DELETE: '/app-api/product/favorite/delete',
    CHECK: '/app-api/product/favorite/exits',
  },
  /** The shopping cart. */
  CART: {
    LIST: '/app-api/trade/cart/list',
    ADD: '/app-api/trade/cart/add',
    UPDATE: '/app-api/trade/cart/update-count',
    UPDATE_SELECTED: '/app-api/trade/cart/update-selected',
    DELETE: '/app-api/trade/cart/delete',
  },
  /** Daily sign-in for points. */
  SIGN_IN: {
    CREATE: '/app-api/member/sign-in/record/create',
    GET_SUMMARY: '/app-api/member/sign-in/record/get-summary',
  },
  /** The app's update check. */
  APP_VERSION: {
    LATEST: '/app-api/pet/app-version/latest',
  },
  /** Consumable records of devices. */
  CONSUMABLE_RECORD: {
    DEVICE_LIST: '/app-api/pet/app/consumable-record/device-list',
    DETAIL: '/app-api/pet/app/consumable-record/detail',
    UPDATE: '/app-api/pet/app/consumable-record/update',
    COMPLETE: '/app-api/pet/app/consumable-record/complete',
    INIT_DEVICE_RECORDS: '/app-api/pet/app/consumable-record/init-device-records',
    DELETE_DEVICE_RECORDS: '/app-api/pet/app/consumable-record/delete-device-records',
  },
  /** Consumables. */
  CONSUMABLE: {
    LIST_BY_TYPE: '/app-api/pet/app/consumable/list-by-type',
    LIST_BY_PRODUCT: '/app-api/pet/app/consumable/list-by-product',
    DETAIL: '/app-api/pet/app/consumable/detail',
  },
  /** System notices. */
  NOTIFY_MESSAGE: {
    GET_UNREAD_COUNT_BY_GROUP: '/app-api/system/notify-message/get-unread-count-by-group',
    GET_UNREAD_COUNT: '/app-api/system/notify-message/get-unread-count',
    MY_PAGE: '/app-api/system/notify-message/my-page',
    GET_UNREAD_LIST_BY_GROUP: '/app-api/system/notify-message/get-unread-list-by-group',
    UPDATE_READ: '/app-api/system/notify-message/update-read',
    UPDATE_ALL_READ: '/app-api/system/notify-message/update-all-read',
    GET: '/app-api/system/notify-message/get',
  },
  /** The points ledger. */
  POINT_RECORD: {
    PAGE: '/app-api/member/point/record/page',
  },
  /** Points exchange. */
  POINT_ACTIVITY: {
    PAGE: '/app-api/promotion/point-activity/page',
    GET_DETAIL: '/app-api/promotion/point-activity/get-detail',
    LIST_BY_IDS: '/app-api/promotion/point-activity/list-by-ids',
  },
  /** The splash advert. */
  AD: {
    LIST: '/app-api/pet/ad/list',
  },
  /** Coupons. */
  COUPON: {
    PAGE: '/app-api/promotion/coupon/page',
    GET: '/app-api/promotion/coupon/get',
    TAKE: '/app-api/promotion/coupon/take',
    USE: '/app-api/promotion/coupon/use',
  },
  /** Coupon templates. */
  COUPON_TEMPLATE: {
    PAGE: '/app-api/promotion/coupon-template/page',
    GET: '/app-api/promotion/coupon-template/get',
  },
  /** Reward activities. */
  REWARD_ACTIVITY: {
    GET: '/app-api/promotion/reward-activity/get',
    PAGE: '/app-api/promotion/reward-activity/page',
    LIST: '/app-api/promotion/reward-activity/list',
  },
  /** Product categories. */
  PRODUCT_CATEGORY: {
    LIST: '/app-api/product/category/list',
  },
  /** Article categories. */
  ARTICLE_CATEGORY: {
    LIST: '/app-api/promotion/article-category/list',
  },
  /** The region tree. */
  AREA: {
    TREE: '/app-api/system/area/tree',
  },
  /** Backend dictionaries. */
  DICT: {
    LIST_BY_TYPE: '/app-api/system/dict-data/type',
  },
  /** Community posts, comments, likes, follows, search, questions and answers, activities and favourites. */
  COMMUNITY: {
    INDEX: '/app-api/community/index',
    CATEGORY_TREE: '/app-api/community/category/tree',
    POST_LIST: '/app-api/community/post/list',
    POST_LIST_MY: '/app-api/community/post/list-my',
    POST_LIST_COMMUNITY: '/app-api/community/post/list-community',
    POST_LIST_FORUM: '/app-api/community/post/list-forum',
    POST_GET: '/app-api/community/post/get',
    POST_DETAIL: '/app-api/community/post/detail/{id}',
    POST_ADD: '/app-api/community/post/add',
    POST_CREATE: '/app-api/community/post/create',
    POST_UPDATE: '/app-api/community/post/update',
    POST_DELETE: '/app-api/community/post/delete',
    POST_LIKE: '/app-api/community/post/like',
    POST_COLLECT: '/app-api/community/post/collect',
    LIKE: '/app-api/community/like',
    FOLLOW: '/app-api/community/follow',
    FOLLOWEES: '/app-api/community/followees',
    FOLLOWERS: '/app-api/community/followers',
    USER_SEARCH: '/app-api/community/user/search',
    COMMENT_LIST: '/app-api/community/comment/list',
    COMMENT_TOP_LEVEL_LIST: '/app-api/community/comment/listTopLevelByPost',
    COMMENT_SUB_LIST: '/app-api/community/comment/listSubByParent',
    COMMENT_SUB_BY_TOP_LEVEL: '/app-api/community/comment/listSubByTopLevel',
    COMMENT_ADD: '/app-api/community/comment/add',
    COMMENT_CREATE: '/app-api/community/comment/create',
    COMMENT_DELETE: '/app-api/community/comment/delete',
    TOPIC_LIST: '/app-api/community/topic/list',
    DISCUSS_LIST: '/app-api/community/discuss/list',
    DISCUSS_RECOMMENDED: '/app-api/community/discuss/recommended',
    SEARCH_HOT: '/app-api/community/search/current-top',
    SEARCH: '/app-api/community/search/search',
    QUESTION_LIST: '/app-api/community/question/list',
    QUESTION_HOT: '/app-api/community/question/hot',
    SEARCH_QUESTIONS: '/app-api/community/question/search/questions',
    ACTIVITY_LIST: '/app-api/community/activity/page',
    ACTIVITY_GET: '/app-api/community/activity/get',
    ACTIVITY_REGISTER: '/app-api/community/activity/register',
    ACTIVITY_UNREGISTER: '/app-api/community/activity/unregister',
    ACTIVITY_CHECK_REGISTRATION: '/app-api/community/activity/check-registration',
    ACTIVITY_PARTICIPANT_PAGE: '/app-api/community/activity/participant/page',
    ACTIVITY_MY_ACTIVITIES: '/app-api/community/activity/my-activities',
    ACTIVITY_STATISTICS: '/app-api/community/activity/statistics/{id}',
    QUESTION_LIKE: '/app-api/community/question/like/question/{questionId}',
    ANSWER_LIKE: '/app-api/community/question/like/answer/{answerId}',
    ANSWER_DISLIKE: '/app-api/community/question/like/answer/{answerId}/dislike',
    QUESTION_LIKE_COUNT: '/app-api/community/question/like/question/{questionId}/count',
    ANSWER_LIKE_COUNT: '/app-api/community/question/like/answer/{answerId}/likeCount',
    ANSWER_DISLIKE_COUNT: '/app-api/community/question/like/answer/{answerId}/dislikeCount',
    QUESTION_ANSWER_CREATE: '/app-api/community/question/{questionId}/answer',
    QUESTION_ANSWERS_LIST: '/app-api/community/question/{questionId}/answers',
    QUESTION_ACCEPT_ANSWER: '/app-api/community/question/{questionId}/accept/{answerId}',
    QUESTION_PUBLISH: '/app-api/community/question/publish',
    QUESTION_DETAIL: '/app-api/community/question/detail/{id}',
    USER_FAVOURITES: '/app-api/community/favourite/user-favourites',
    USER_FAVOURITE_DETAILS: '/app-api/community/favourite/user-favourite-details',
    FAVOURITE_STATUS: '/app-api/community/favourite/status',
    FAVOURITE_COUNT: '/app-api/community/favourite/count',
    FAVOURITE_TOGGLE: '/app-api/community/favourite/toggle',
  },
  /** Chat. */
  CHAT: {
    LIST: '/app-api/chat/list',
    INFO: '/app-api/chat/info',
    MARK_READ: '/app-api/chat/mark-read',
    PIN: '/app-api/chat/pin',
    MUTE: '/app-api/chat/mute',
    DELETE: '/app-api/chat/delete',
    WS_TOKEN: '/app-api/chat/ws-token',
    MESSAGES: '/app-api/chat/messages',
    SEND: '/app-api/chat/send',
    VOICE_TO_TEXT: '/app-api/chat/voice-to-text',
  },
  /** Conversations with the AI pet companion. */
  PET_CHAT: {
    CONVERSATIONS: '/app-api/pet/chat/conversations',
    CONVERSATION_BY_PET: '/app-api/pet/chat/conversations/pet/{petId}',
    CONVERSATION_DETAIL: '/app-api/pet/chat/conversations/{conversationId}',
    MESSAGES: '/app-api/pet/chat/conversations/{conversationId}/messages',
    SEND_MESSAGE: '/app-api/pet/chat/messages/send',
    MARK_READ: '/app-api/pet/chat/conversations/read',
    PIN: '/app-api/pet/chat/conversations/pin',
    MUTE: '/app-api/pet/chat/conversations/mute',
    WS_TOKEN: '/app-api/pet/chat/ws-token',
  },
} as const

/** Whether a user has consented to an agreement, and that they do. */
export const CONSENT_PATHS = {
  CHECK: '/app-api/member/app/agreement/check',
  GIVE: '/app-api/member/app/agreement/consent',
} as const

/** Which phones get push messages, and whose. */
export const PUSH_PATHS = {
  REGISTER: '/app-api/member/uni/register',
  BIND: '/app-api/member/uni/bind',
  UNBIND: '/app-api/member/uni/unbind',
} as const

type QueryValue = string | number | boolean | null | undefined

/**
 * An address of the backend or of a page: each placeholder gets the value of its name, and what is left becomes the
 * query. Values are encoded; null and undefined are left out, 0 and false are sent. A record travels as its JSON text.
 */
export function fillPath(path: string, values: Record<string, QueryValue | readonly QueryValue[]>): string {
  const query = { ...values }
  const filled = path.replace(/\{(\w+)\}/g, (_, name: string) => {
    delete query[name]
    return encodeURIComponent(String(values[name]))
  })
  const pairs = Object.entries(query).flatMap(([key, value]) =>
    (Array.isArray(value) ? value : [value])
      .filter((one) => one !== null && one !== undefined)
      .map((one) => `${encodeURIComponent(key)}=${encodeURIComponent(String(one))}`),
  )
  if (!pairs.length) return filled
  return `${filled}${filled.includes('?') ? '&' : '?'}${pairs.join('&')}`
}
