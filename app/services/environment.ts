import { settings } from '../settings'
import { storage } from '../shell/storage'
import { runtime } from '../shell/system'

export const ENV = { DEVELOPMENT: 'development', PRODUCTION: 'production' } as const
type EnvName = (typeof ENV)[keyof typeof ENV]

interface ServiceRecord {
  BASE_URL: string
  WS_BASE_URL: string
  /** Milliseconds. */
  TIMEOUT: number
  TENANT_ID: string
}

const service = { BASE_URL: `${settings.serviceHost}/api`, WS_BASE_URL: `${settings.socketHost}/api`, TENANT_ID: '1' }

export const ENV_CONFIGS: Record<EnvName, ServiceRecord> = {
  [ENV.DEVELOPMENT]: { ...service, TIMEOUT: 25_000 },
  [ENV.PRODUCTION]: { ...service, TIMEOUT: 15_000 },
}

const isEnvName = (name: unknown): name is EnvName => typeof name === 'string' && Object.hasOwn(ENV_CONFIGS, name)

const stored = storage.get('api_env')
let currentEnv: EnvName = isEnvName(stored) ? stored : ENV.DEVELOPMENT

export const getCurrentEnv = (): EnvName => currentEnv

/** Selects the environment with this name. Returns false and changes nothing if there is none. */
export function setCurrentEnv(name: string): boolean {
  if (!isEnvName(name)) return false
  currentEnv = name
  storage.trySet('api_env', name)
  return true
}

export function toggleCurrentEnv(): EnvName {
  setCurrentEnv(currentEnv === ENV.DEVELOPMENT ? ENV.PRODUCTION : ENV.DEVELOPMENT)
  return currentEnv
}

/** Always true, because both environments use the live service. To distinguish them, call `getCurrentEnv`. */
export const isProdEnv = (): boolean => true

export const getCurrentConfig = (): ServiceRecord => ENV_CONFIGS[currentEnv]
export const buildApiUrl = (path: string): string => getCurrentConfig().BASE_URL + path

/**
 * Returns the configured WebSocket URL. If there is none, builds it from the URL of the REST API, with another port.
 */
export function getWebSocketBaseUrl({ WS_BASE_URL, BASE_URL } = getCurrentConfig()): string {
  if (WS_BASE_URL || !BASE_URL) return WS_BASE_URL
  const base = BASE_URL.replace(/^http/, 'ws')
  return base.includes('/116-48080') ? base.replace('/116-48080', '/116-8089') : `${base.replace(/\/$/, '')}/116-8089`
}

export const getPublicFileBaseUrl = (): string => getCurrentConfig().BASE_URL.replace('/116-48080', '/112-9000')

/**
 * URLs that stay the same until the app is restarted. The app sends a request to `BASE_URL` to find out whether
 * the server can be reached. `FILES` has the paths of static JSON files.
 */
export const STATIC_CONFIG = {
  BASE_URL: currentEnv === ENV.DEVELOPMENT ? buildApiUrl('/actuator/member/health') : `${settings.serviceHost}/wechat/`,
  FILES: { PRODUCT_PROPERTY_MAPPING: '/config/product-property-mapping.json' },
}

/** Prepares the URL of a picture for `src`: trims it, and turns null and undefined into "". */
export function $staticUrl(value: unknown): string {
  return typeof value === 'string' ? value.trim() : value ? (value as string) : ''
}

/** Like `$staticUrl()`, but returns the URL of a small version of an uploaded photo, for tiles and avatars. */
export const $smallUrl = (value: unknown): string =>
  $staticUrl(value).replace(/\/api\/files\/(?=[\da-f-]{36}\.(jpe?g|png|webp|avif|heic)$)/, '/api/files/small/')

/** Prepares the URLs of several pictures with `$staticUrl()`. Returns an empty list if `list` is not an array. */
export const mapStaticUrls = (list: unknown): string[] => (Array.isArray(list) ? list.map($staticUrl) : [])

export const getAppPkg = (): string | null => runtime.packageId
export const getAppVersion = (): string => runtime.version ?? '1.0.0'
export const getAppVersionCode = (): number => Number.parseInt(String(runtime.versionCode)) || 100
