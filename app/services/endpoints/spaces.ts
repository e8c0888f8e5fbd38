/** Spaces, what is bound to them, favourites, cartoon pictures, stickers and scene templates. */
export const PET_SPACE = {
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
  /** Makes stickers from a photo, and returns the URLs of the pictures. */
  MEME_GENERATE: '/app-api/pet/coze/get-agent-img',
  /**
   * Makes stickers from a photo for people without an account. Returns a text that contains the links to the pictures.
   */
  MEME_TEXT: '/app-api/pet/coze/get-agent',
  DELETE_BIND: '/app-api/pet/space/deleteBind',
  INVITED_DELETE: '/app-api/pet/space/share/delforreceiver/{spaceId}',
} as const

/** Sharing of spaces. */
export const PET_SPACE_SHARE = {
  LIST: '/app-api/pet/space/share/list',
  CREATE: '/app-api/pet/space/share',
  RECEIVED_LIST: '/app-api/pet/space/received_share/list',
  EDIT: '/app-api/pet/space/share/edit',
  INFO: '/app-api/pet/space/share/info',
  ACCEPT: '/app-api/pet/space/share/accept',
  WX_INFO: '/app-api/pet/space/share/wxinfo',
  REVOKE: '/app-api/pet/space/share/revoke',
  DELETE: '/app-api/pet/space/share/delete',
} as const
