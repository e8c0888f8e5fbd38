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
let current: EnvName = isEnvName(stored) ? stored : ENV.DEVELOPMENT

export const getCurrentEnv = (): EnvName => current

/** False, and no change, for a name that is no environment. */
export function setCurrentEnv(name: string): boolean {
  if (!isEnvName(name)) return false
  current = name
  storage.trySet('api_env', name)
  return true
}

export function toggleCurrentEnv(): EnvName {
  setCurrentEnv(current === ENV.DEVELOPMENT ? ENV.PRODUCTION : ENV.DEVELOPMENT)
  return current
}

/** Always true: both environments are the live service. Ask `getCurrentEnv` to tell them apart. */
export const isProdEnv = (): boolean => true

export const getCurrentConfig = (): ServiceRecord => ENV_CONFIGS[current]
export const buildApiUrl = (path: string): string => getCurrentConfig().BASE_URL + path

/** An installation without a websocket address of its own serves them beside the REST interface, on another port. */
export function getWebSocketBaseUrl({ WS_BASE_URL, BASE_URL } = getCurrentConfig()): string {
  if (WS_BASE_URL || !BASE_URL) return WS_BASE_URL
  const base = BASE_URL.replace(/^http/, 'ws')
  return base.includes('/116-48080') ? base.replace('/116-48080', '/116-8089') : `${base.replace(/\/$/, '')}/116-8089`
}

export const getPublicFileBaseUrl = (): string => getCurrentConfig().BASE_URL.replace('/116-48080', '/112-9000')

/** Where the backend's health and its static JSON files are found. Fixed until the app starts anew. */
export const STATIC_CONFIG = {
  BASE_URL: current === ENV.DEVELOPMENT ? buildApiUrl('/actuator/member/health') : `${settings.serviceHost}/wechat/`,
  FILES: { PRODUCT_PROPERTY_MAPPING: '/config/product-property-mapping.json' },
}

/** A picture address as it may be drawn: trimmed; nothing becomes the empty text. */
export function $staticUrl(value: unknown): string {
  return typeof value === 'string' ? value.trim() : value ? (value as string) : ''
}

/** The same for a tile or an avatar: whole photos would take seconds on a slow network. */
export const $smallUrl = (value: unknown): string =>
  $staticUrl(value).replace(/\/api\/files\/(?=[\da-f-]{36}\.(jpe?g|png|webp|avif|heic)$)/, '/api/files/small/')

export const mapStaticUrls = (list: unknown): string[] => (Array.isArray(list) ? list.map($staticUrl) : [])

export const getAppPkg = (): string | null => runtime.packageId
export const getAppVersion = (): string => runtime.version ?? '1.0.0'
export const getAppVersionCode = (): number => Number.parseInt(String(runtime.versionCode)) || 100
