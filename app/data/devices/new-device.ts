import { DEVICE } from '../../services/endpoints/devices'
import { hasSucceeded } from '../../services/reply'
import { withoutErrorToasts, request } from '../../services/request'
import { getSecret, keepSecret } from '../../shell/secrets'
import { storage } from '../../shell/storage'
import { isYes } from '../general/codes'

/** What a new device gives the app so that the backend can tell that it is really there. */
export interface DeviceBindData {
  deviceId: string
  productId: string
  bindInfo: string
  sign: string
  timestamp: number
  macAddress: string
}

/** Names of the products, by the model that a device's Bluetooth name carries. */
export const listModelNames = () => request<Record<string, string>>({ url: DEVICE.MODEL_NAMES })

/** Whether a device has joined its network; it need not be bound. A failure means that nobody knows. */
export async function hasJoined(deviceId: string): Promise<boolean> {
  const ask = () => request<{ isOnline?: unknown; online?: unknown }>({ url: DEVICE.ONLINE, data: { deviceId } })
  const reply = await withoutErrorToasts(ask).catch(() => null)
  return hasSucceeded(reply) && [reply.data?.isOnline, reply.data?.online].some(isYes)
}

/** Makes the device the user's own. */
export const bindToAccount = ({ macAddress: _, ...data }: DeviceBindData) =>
  request({ url: DEVICE.BIND, method: 'POST', data })

/** Reads what the device answered; null when that is nothing to bind with. */
export function readBindData(answer: string | undefined): DeviceBindData | null {
  try {
    const given = JSON.parse(answer ?? '') as Record<string, unknown>
    const text = (name: string) => String(given[name] ?? '')
    return {
      deviceId: text('device_id'),
      productId: text('product_id'),
      bindInfo: text('bind_info'),
      sign: text('sign'),
      timestamp: Number.parseInt(text('timestamp')) || 0,
      macAddress: text('mac_address'),
    }
  } catch {
    return null
  }
}

// ---- The Wi-Fi that was used last -----------------------------------------------------------------------------------

export interface WifiCredentials {
  ssid: string
  password: string
}
const SSID = 'lastUsedWifiSSID'
const PASSWORD = 'lastUsedWifiPassword'

/** The network that the last device joined. Without a password it is of no use. */
export async function loadWifiCredentials(): Promise<WifiCredentials> {
  const ssid = storage.get<string>(SSID) ?? ''
  // Earlier versions kept it where anybody could read it.
  const bare = storage.get<string>(PASSWORD)
  if (bare && (await keepSecret(PASSWORD, bare))) storage.remove(PASSWORD)
  return { ssid, password: ssid && (bare || (await getSecret(PASSWORD))) }
}

export async function saveWifiCredentials({ ssid, password }: WifiCredentials): Promise<void> {
  if (await keepSecret(PASSWORD, password)) storage.trySet(SSID, ssid)
}
