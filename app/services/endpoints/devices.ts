/** Device instances, their properties, functions, logs and firmware. */
export const DEVICE = {
  MODEL_NAMES: '/app-api/pet/product-model/get-all-map',
  BIND: '/app-api/iot/device/bind',
  /** Whether a device is online. Also works for a device that is not bound to a user yet. */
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
} as const

/** Smart scenes. */
export const SCENE = {
  LIST: '/app-api/iot/scene/list',
  GET: '/app-api/iot/scene/get',
  CREATE: '/app-api/iot/scene/create',
  UPDATE: '/app-api/iot/scene/update',
  DELETE: '/app-api/iot/scene/delete',
  ENABLE: '/app-api/iot/scene/enablescene',
  GET_ACTIONS: '/app-api/iot/scene/getactions',
  BIND_ACTION: '/app-api/iot/scene/bindactions',
  REMOVE_ACTION: '/app-api/iot/scene/removeactions',
} as const

/** Actions of smart scenes. */
export const SCENE_ACTION = {
  PAGE: '/app-api/iot/scene/action/page',
  CREATE: '/app-api/iot/scene/action/create',
  UPDATE: '/app-api/iot/scene/action/update',
  DELETE: '/app-api/iot/scene/action/delete',
  GET: '/app-api/iot/scene/action/get',
} as const

/** Descriptions of consumables, such as filters, which must be replaced or cleaned regularly. */
export const CONSUMABLE = {
  LIST_BY_TYPE: '/app-api/pet/app/consumable/list-by-type',
  LIST_BY_PRODUCT: '/app-api/pet/app/consumable/list-by-product',
  DETAIL: '/app-api/pet/app/consumable/detail',
} as const

/** For each device, its consumables and when they must be replaced or cleaned. */
export const CONSUMABLE_RECORD = {
  DEVICE_LIST: '/app-api/pet/app/consumable-record/device-list',
  DETAIL: '/app-api/pet/app/consumable-record/detail',
  UPDATE: '/app-api/pet/app/consumable-record/update',
  COMPLETE: '/app-api/pet/app/consumable-record/complete',
  INIT_DEVICE_RECORDS: '/app-api/pet/app/consumable-record/init-device-records',
  DELETE_DEVICE_RECORDS: '/app-api/pet/app/consumable-record/delete-device-records',
} as const
