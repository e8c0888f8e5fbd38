import type { PluginEvent, ProvisionPlugin, ScannedDevice, WifiNetwork } from './provisioning'
import { simulatedPhone } from './simulated-phone'

/** Duration of each simulated step in ms. */
const STEP_MS = 600

type EventCallback = (event: PluginEvent) => void

/** Requests data about the simulated devices and Wi-Fi networks near the phone. The local backend has them. */
async function requestFromDeviceSimulator<Result>(path: string, data?: object): Promise<Result> {
  const reply = await fetch(`/nearby/${path}`, {
    method: data ? 'POST' : 'GET',
    headers: { 'Content-Type': 'application/json' },
    body: data && JSON.stringify(data),
  })
  const result = await reply.json()
  if (!reply.ok || result.code) throw new Error(result.msg)
  return result
}

let notifyConnection: EventCallback = () => {}
let foundDevices = new Map<string, ScannedDevice>()
let scanTimer: ReturnType<typeof setInterval> | undefined
/** Address of the device that the phone is connected to. */
let connectedAddress = ''

const pause = () => new Promise((resolve) => setTimeout(resolve, STEP_MS))

/**
 * Waits for a moment, and then calls the callback with the event that ends a step. This is the event from
 * `createSuccessEvent`, or the error event that `simulatedPhone.provisioning.failure` names, if `possibleFailures`
 * contains its name. With "silence:" and the first of these names, the callback is not called.
 */
async function simulateStepResult(
  callback: EventCallback,
  possibleFailures: string[],
  createSuccessEvent: () => Promise<PluginEvent>,
) {
  await pause()
  const failure = simulatedPhone.provisioning?.failure ?? ''
  if (failure === `silence:${possibleFailures[0]}`) return
  if (possibleFailures.includes(failure)) return callback({ opt: failure })
  callback(await createSuccessEvent().catch(() => ({ opt: possibleFailures[0]! })))
}

/** Simulates the native plugin. `simulatedPhone.provisioning` controls how it behaves. */
export const simulatedPlugin: ProvisionPlugin = {
  onSetCallback: (onConnectionEvent) => void (notifyConnection = onConnectionEvent),
  getBuildVersion: (callback) => callback({ version: 34 }),
  isProviderEnabled: (callback) => callback({ enabled: simulatedPhone.provisioning?.locationService }),
  isBluetoothEnable: (callback) => callback({ enabled: simulatedPhone.provisioning?.bluetooth }),
  createESPDevice: () => {},

  startScan(_, callback) {
    if (simulatedPhone.provisioning?.failure === 'onScanStartFailed') return callback({ opt: 'onScanStartFailed' })
    foundDevices = new Map()
    // Reports each device several times, because real devices send their data again and again.
    const reportNearbyDevices = async () => {
      const ownTimer = scanTimer
      if (simulatedPhone.provisioning?.failure === 'scanFailed') return callback({ opt: 'onFailure' })
      const devices = await requestFromDeviceSimulator<ScannedDevice[]>('devices').catch(() => [])
      for (const device of devices) {
        await pause()
        if (ownTimer !== scanTimer) return
        foundDevices.set(device.address!, device)
        callback({ opt: 'onDeviceFound', device })
      }
    }
    scanTimer = setInterval(reportNearbyDevices, 5 * STEP_MS)
    void reportNearbyDevices()
  },
  stopScan() {
    clearInterval(scanTimer)
    scanTimer = undefined
  },

  connectBLEDevice({ address }) {
    if (!foundDevices.has(address) || simulatedPhone.provisioning?.failure === 'unknownAddress') return false
    connectedAddress = address
    void simulateStepResult(
      (event) => connectedAddress === address && notifyConnection(event),
      ['connection'],
      async () => {
        const isOpen = simulatedPhone.provisioning?.failure !== 'connectionFailed'
        return { opt: 'onEvent', eventType: isOpen ? 1 : 2 }
      },
    ).then(() => {
      if (simulatedPhone.provisioning?.failure === 'connectionLost') notifyConnection({ opt: 'onEvent', eventType: 3 })
    })
  },
  disconnectDevice: () => void (connectedAddress = ''),

  scanNetworks: (callback) =>
    void simulateStepResult(callback, ['onWiFiScanFailed'], async () => ({
      opt: 'onWifiListReceived',
      wifiList: await requestFromDeviceSimulator<WifiNetwork[]>('networks'),
    })),

  sendDataToCustomEndPoint: (_, callback) =>
    void simulateStepResult(callback, ['onFailure'], async () => ({
      opt: 'onSuccess',
      returnData: JSON.stringify(await requestFromDeviceSimulator('identity', { address: connectedAddress })),
    })),

  async provision({ ssid, password }, callback) {
    const address = connectedAddress
    const { isIn } = await requestFromDeviceSimulator<{ isIn: boolean }>('wifi', { address, ssid, password }).catch(
      () => ({
        isIn: false,
      }),
    )
    const failures = [
      'createSessionFailed',
      'wifiConfigFailed',
      'wifiConfigApplyFailed',
      'provisioningFailedFromDevice',
      'onProvisioningFailed',
    ]
    for (const opt of ['wifiConfigSent', 'wifiConfigApplied']) await pause().then(() => callback({ opt }))
    await simulateStepResult(callback, failures, async () => ({
      opt: isIn ? 'deviceProvisioningSuccess' : 'provisioningFailedFromDevice',
    }))
  },
}
