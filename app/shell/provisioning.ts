import { findNativeModule } from './native'
import { simulatedPlugin } from './provisioning-simulation'
import { simulatedPhone } from './simulated-phone'
import { askUser } from './overlays'

/** A new device that was found by a Bluetooth scan. */
export interface ScannedDevice {
  name?: string
  /** Bluetooth address. It identifies the device, because names may occur twice. */
  address?: string
  /** Methods by which the device can be connected to a Wi-Fi network. */
  capabilities?: string[]
  serviceUuid?: string
  productId?: string
  deviceId?: string
}

export interface WifiNetwork {
  name: string
}

/** Values of `eventType` for the Bluetooth connection. The events do not name the device. */
export const CONNECTION_EVENT = { OPEN: 1, FAILED: 2, LOST: 3 } as const

/** An event that the plugin sends to a callback. `opt` is its name. One call may lead to several events. */
export interface PluginEvent {
  opt: string
  eventType?: number
  msg?: string
  device?: ScannedDevice
  wifiList?: WifiNetwork[]
  returnData?: string
}
type Callback<Value = PluginEvent> = (value: Value) => void

/** The native plugin that connects a new device to a Wi-Fi network. It talks to the device by Bluetooth. */
export interface ProvisionPlugin {
  /** Sets the function that receives the events of the Bluetooth connection. */
  onSetCallback(callback: Callback): void
  getBuildVersion(callback: Callback<{ version?: number }>): void
  /** Whether the phone's location service is on. */
  isProviderEnabled(callback: Callback<{ enabled?: boolean }>): void
  isBluetoothEnable(callback: Callback<{ enabled?: boolean }>): void
  createESPDevice(options: { transportType: 'TRANSPORT_BLE'; securityType: 'SECURITY_1' }): void
  startScan(options: { prefix: string; transport: 'ble' }, callback: Callback): void
  /** Throws if no scan is running. */
  stopScan(): void
  /** Connects to a device. Returns false if the scan has not found this address. */
  connectBLEDevice(options: { address: string; security: 1; pop: string; userName: string }): boolean | void
  scanNetworks(callback: Callback): void
  sendDataToCustomEndPoint(options: { path: string; data: string }, callback: Callback): void
  /**
   * Sends the name and password of the Wi-Fi to the device. After an error it can be called again on the same
   * connection.
   */
  provision(options: { ssid: string; password: string }, callback: Callback): void
  disconnectDevice?(): void
}

/** Returns the plugin that connects new devices to a Wi-Fi network, or null if the phone has none. */
export const findProvisionPlugin = (): ProvisionPlugin | null =>
  findNativeModule<ProvisionPlugin>('PavProvision') ?? (simulatedPhone.provisioning ? simulatedPlugin : null)

export interface PermissionResult {
  granted: string[]
  /** Permissions that the user has denied this time. The phone will ask again. */
  denied: string[]
  /** Permissions that the user has denied permanently. The phone does not ask for them again. */
  deniedPermanently: string[]
}

/** Asks the user for Android permissions, such as "android.permission.BLUETOOTH_SCAN". */
export async function requestPermissions(names: string[]): Promise<PermissionResult> {
  const failure = simulatedPhone.provisioning?.failure
  if (failure === 'permissionRequestFailed') throw new Error(failure)
  if (failure === 'permissionsDenied') return { granted: [], denied: names, deniedPermanently: [] }
  const { bluetooth, location } = simulatedPhone.permissions
  const isGranted = (name: string) => (name.includes('LOCATION') ? location : bluetooth)
  return { granted: names.filter(isGranted), denied: [], deniedPermanently: names.filter((name) => !isGranted(name)) }
}

/** Asks the user to turn on Bluetooth. Rejects if the phone cannot ask. */
export async function askToTurnOnBluetooth(): Promise<void> {
  const phone = simulatedPhone.provisioning
  if (!phone || phone.failure === 'bluetoothRequestFailed') throw new Error('no Bluetooth')
  phone.bluetooth = phone.failure !== 'bluetoothRefused'
}

/**
 * Shows a dialog that tells the user to turn on Bluetooth in the phone's settings, because a browser cannot open them.
 */
export const openBluetoothSettings = (): Promise<boolean> =>
  askUser({ title: '蓝牙', content: '请在手机的系统设置中打开蓝牙。', showCancel: false })

/**
 * Plays a silent sound, so that the phone does not pause the app in the background. Call the returned function to stop
 * it.
 */
export function keepAppRunningInBackground(silentSoundPath: string): () => void {
  const player = new Audio(silentSoundPath)
  player.loop = true
  player.volume = 0
  // Ignores errors, because some phones do not allow sounds. They may pause the app in the background.
  player.play().catch(() => {})
  return () => {
    player.pause()
    player.removeAttribute('src')
  }
}
