/** Sign-in, tokens and the user's own account. */
export const AUTH = {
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
} as const

export const AGREEMENT = {
  LATEST: '/app-api/member/app/agreement/latest',
} as const

export const OPINION_FEEDBACK = {
  CREATE: '/app-api/member/app/opinion-feedback/create',
  PAGE: '/app-api/member/app/opinion-feedback/page',
  GET: '/app-api/member/app/opinion-feedback/get',
} as const

/** System notices. */
export const NOTIFY_MESSAGE = {
  GET_UNREAD_COUNT_BY_GROUP: '/app-api/system/notify-message/get-unread-count-by-group',
  GET_UNREAD_COUNT: '/app-api/system/notify-message/get-unread-count',
  MY_PAGE: '/app-api/system/notify-message/my-page',
  GET_UNREAD_LIST_BY_GROUP: '/app-api/system/notify-message/get-unread-list-by-group',
  UPDATE_READ: '/app-api/system/notify-message/update-read',
  UPDATE_ALL_READ: '/app-api/system/notify-message/update-all-read',
  GET: '/app-api/system/notify-message/get',
} as const

/** Daily sign-in for points. */
export const SIGN_IN = {
  CREATE: '/app-api/member/sign-in/record/create',
  GET_SUMMARY: '/app-api/member/sign-in/record/get-summary',
} as const

/** List of the points that the user has received and spent. */
export const POINT_RECORD = {
  PAGE: '/app-api/member/point/record/page',
} as const

/** The app's update check. */
export const APP_VERSION = {
  LATEST: '/app-api/pet/app-version/latest',
} as const

/** The splash advert. */
export const AD = {
  LIST: '/app-api/pet/ad/list',
} as const

/** Reads and stores the user's consent to an agreement. */
export const CONSENT_PATHS = {
  CHECK: '/app-api/member/app/agreement/check',
  GIVE: '/app-api/member/app/agreement/consent',
} as const

/** Registers phones for push messages and binds them to users. */
export const PUSH_PATHS = {
  REGISTER: '/app-api/member/uni/register',
  BIND: '/app-api/member/uni/bind',
  UNBIND: '/app-api/member/uni/unbind',
} as const
