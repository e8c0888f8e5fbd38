/**
 * Pets and plants, categories, varieties, knowledge, growth records, form fields, the questionnaire and the personality
 * test.
 */
export const PET = {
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
} as const

/** Pet albums. */
export const PET_ALBUM = {
  CREATE: '/app-api/pet/album/create',
  GET: '/app-api/pet/album/get',
  PAGE: '/app-api/pet/album/page',
  UPDATE: '/app-api/pet/album/update',
  DELETE: '/app-api/pet/album/delete',
  UPDATE_ALBUM: '/app-api/pet/album-photos/update',
} as const

/** Pet photos. */
export const PET_PHOTO = {
  CREATE: '/app-api/pet/photos/create',
  GET: '/app-api/pet/photos/get',
  PAGE: '/app-api/pet/photos/page',
  ALBUM_PHOTOS: '/app-api/pet/photos/album-photos',
  UPDATE: '/app-api/pet/photos/update',
  DELETE: '/app-api/pet/photos/delete',
} as const

/** Older paths for plants. */
export const PLANT = {
  LIST: '/plant/list',
  ADD: '/plant/add',
  UPDATE: '/plant/update',
  DELETE: '/plant/delete',
} as const
