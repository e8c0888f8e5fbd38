import { DEVICE } from '../../services/endpoints/devices'
import { hasSucceeded } from '../../services/reply'
import { withoutErrorToasts, request } from '../../services/request'
import { getSecret, saveSecret } from '../../shell/secrets'
import { storage } from '../../shell/storage'
import { isYes } from '../general/codes'

/** Data that a new device sends to the app. With it the backend checks that the user really has the device. */
export interface DeviceBindData {
  deviceId: string
  productId: string
  bindInfo: string
  sign: string
  timestamp: number
  macAddress: string
}

/**
 * Loads the names of all products. The key of each name is the product's model, which is also part of the name that a
 * device shows over Bluetooth.
 */
export const listProductNamesByModel = () => request<Record<string, string>>({ url: DEVICE.MODEL_NAMES })

/**
 * Whether a new device is connected to the network. The device may not belong to an account yet. Returns false if the
 * request fails.
 */
export async function hasDeviceJoinedNetwork(deviceId: string): Promise<boolean> {
  const fetchOnlineStatus = () =>
    request<{ isOnline?: unknown; online?: unknown }>({ url: DEVICE.ONLINE, data: { deviceId } })
  const reply = await withoutErrorToasts(fetchOnlineStatus).catch(() => null)
  return hasSucceeded(reply) && [reply.data?.isOnline, reply.data?.online].some(isYes)
}

/** Adds a new device to the user's account. */
export const bindDeviceToAccount = ({ macAddress: _, ...data }: DeviceBindData) =>
  request({ url: DEVICE.BIND, method: 'POST', data })

/** Parses the JSON text that a new device has sent. Returns null if it isn't valid. */
export function parseBindData(deviceReply: string | undefined): DeviceBindData | null {
  try {
    const fields = JSON.parse(deviceReply ?? '') as Record<string, unknown>
    const readDeviceReplyField = (fieldName: string) => String(fields[fieldName] ?? '')
    return {
      deviceId: readDeviceReplyField('device_id'),
      productId: readDeviceReplyField('product_id'),
      bindInfo: readDeviceReplyField('bind_info'),
      sign: readDeviceReplyField('sign'),
      timestamp: Number.parseInt(readDeviceReplyField('timestamp')) || 0,
      macAddress: readDeviceReplyField('mac_address'),
    }
  } catch {
    return null
  }
}

// ---- Last Wi-Fi network ------------------------------------------------------------------------------------------

export interface WifiCredentials {
  ssid: string
  password: string
}
const SSID_KEY = 'lastUsedWifiSSID'
const PASSWORD_KEY = 'lastUsedWifiPassword'

/**
 * Loads the name and password of the Wi-Fi network that the user's last new device joined. Both are empty if there is
 * none.
 */
export async function loadWifiCredentials(): Promise<WifiCredentials> {
  const ssid = storage.get<string>(SSID_KEY) ?? ''
  // Earlier versions stored the password without encryption, so move it to the encrypted storage.
  const plainPassword = storage.get<string>(PASSWORD_KEY)
  if (plainPassword && (await saveSecret(PASSWORD_KEY, plainPassword))) storage.remove(PASSWORD_KEY)
  return { ssid, password: ssid && (plainPassword || (await getSecret(PASSWORD_KEY))) }
}

export async function saveWifiCredentials({ ssid, password }: WifiCredentials): Promise<void> {
  if (await saveSecret(PASSWORD_KEY, password)) storage.trySet(SSID_KEY, ssid)
}
