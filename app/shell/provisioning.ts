import { nativeModule } from './native'
import { simulatedPlugin } from './provisioning-simulation'
import { simulatedPhone } from './simulated-phone'
import { ask } from './overlays'

/** A new device as it makes itself known by Bluetooth. */
export interface ScannedDevice {
  name?: string
  /** Two devices may have the same name, never the same address. */
  address?: string
  /** Ways in which it can be brought into a network. */
  capabilities?: string[]
  serviceUuid?: string
  productId?: string
  deviceId?: string
}

export interface WifiNetwork {
  name: string
}

/** Connection events. They do not say which device they are about. */
export const CONNECTION = { OPEN: 1, FAILED: 2, LOST: 3 } as const

/** What the plugin calls back with; `opt` names what happened, and one call may have many answers. */
export interface PluginEvent {
  opt: string
  eventType?: number
  msg?: string
  device?: ScannedDevice
  wifiList?: WifiNetwork[]
  returnData?: string
}
type Callback<Answer = PluginEvent> = (answer: Answer) => void

/** The phone's part in bringing a new device into the Wi-Fi. */
export interface ProvisionPlugin {
  onSetCallback(hear: Callback): void
  getBuildVersion(answer: Callback<{ version?: number }>): void
  /** Whether the phone's location service is on. */
  isProviderEnabled(answer: Callback<{ enabled?: boolean }>): void
  isBluetoothEnable(answer: Callback<{ enabled?: boolean }>): void
  createESPDevice(options: { transportType: 'TRANSPORT_BLE'; securityType: 'SECURITY_1' }): void
  startScan(options: { prefix: string; transport: 'ble' }, hear: Callback): void
  /** Fails when no scan runs. */
  stopScan(): void
  /** False for an address that the scan has not found. */
  connectBLEDevice(options: { address: string; security: 1; pop: string; userName: string }): boolean | void
  scanNetworks(hear: Callback): void
  sendDataToCustomEndPoint(options: { path: string; data: string }, hear: Callback): void
  /** May be called again after a failure, on the same connection. */
  provision(options: { ssid: string; password: string }, hear: Callback): void
  disconnectDevice?(): void
}

/** Null on a phone that cannot do it. */
export const findProvisionPlugin = (): ProvisionPlugin | null =>
  nativeModule<ProvisionPlugin>('PavProvision') ?? (simulatedPhone.provisioning ? simulatedPlugin : null)

export interface PermissionAnswer {
  granted: string[]
  /** Only this time. */
  denied: string[]
  /** The phone does not ask for these again. */
  deniedForGood: string[]
}

/** Asks the user of an Android phone for permissions, by their system names. */
export async function requestPermissions(names: string[]): Promise<PermissionAnswer> {
  const failure = simulatedPhone.provisioning?.failure
  if (failure === 'permissionRequestFailed') throw new Error(failure)
  if (failure === 'permissionsDenied') return { granted: [], denied: names, deniedForGood: [] }
  const { bluetooth, location } = simulatedPhone.permissions
  const isGranted = (name: string) => (name.includes('LOCATION') ? location : bluetooth)
  return { granted: names.filter(isGranted), denied: [], deniedForGood: names.filter((name) => !isGranted(name)) }
}

/** Has the system ask the user whether Bluetooth may be turned on. Fails where the system cannot. */
export async function requestBluetooth(): Promise<void> {
  const phone = simulatedPhone.provisioning
  if (!phone || phone.failure === 'bluetoothRequestFailed') throw new Error('no Bluetooth')
  phone.bluetooth = phone.failure !== 'bluetoothRefused'
}

/** A browser has no such page, so it says where to look. */
export const openBluetoothSettings = (): Promise<boolean> =>
  ask({ title: '蓝牙', content: '请在手机的系统设置中打开蓝牙。', showCancel: false })

/** A silent sound keeps the app at work while it is in the background. The returned function ends it. */
export function keepAlive(sound: string): () => void {
  const player = new Audio(sound)
  player.loop = true
  player.volume = 0
  // A phone that refuses does without.
  player.play().catch(() => {})
  return () => {
    player.pause()
    player.removeAttribute('src')
  }
}
