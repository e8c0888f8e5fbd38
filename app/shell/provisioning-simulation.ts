import type { PluginEvent, ProvisionPlugin, ScannedDevice, WifiNetwork } from './provisioning'
import { simulatedPhone } from './simulated-phone'

/** Milliseconds that each thing takes. */
const PACE = 600

type Hear = (answer: PluginEvent) => void

/** What stands around the phone is known to the local backend. */
async function nearby<Answer>(what: string, told?: object): Promise<Answer> {
  const reply = await fetch(`/nearby/${what}`, {
    method: told ? 'POST' : 'GET',
    headers: { 'Content-Type': 'application/json' },
    body: told && JSON.stringify(told),
  })
  const answer = await reply.json()
  if (!reply.ok || answer.code) throw new Error(answer.msg)
  return answer
}

let hearConnection: Hear = () => {}
let found = new Map<string, ScannedDevice>()
let scan: ReturnType<typeof setInterval> | undefined
/** Address of the device that the phone is connected with. */
let connected = ''

const pause = () => new Promise((done) => setTimeout(done, PACE))

/** Plays an answer, or the failure that was asked for in its place; "silence" never answers. */
async function answer(hear: Hear, failures: string[], make: () => Promise<PluginEvent>) {
  await pause()
  const wanted = simulatedPhone.provisioning?.failure ?? ''
  if (wanted === `silence:${failures[0]}`) return
  if (failures.includes(wanted)) return hear({ opt: wanted })
  hear(await make().catch(() => ({ opt: failures[0]! })))
}

/** Stands in for the native plugin. `simulatedPhone.provisioning` says how it behaves. */
export const simulatedPlugin: ProvisionPlugin = {
  onSetCallback: (hear) => void (hearConnection = hear),
  getBuildVersion: (told) => told({ version: 34 }),
  isProviderEnabled: (told) => told({ enabled: simulatedPhone.provisioning?.locationService }),
  isBluetoothEnable: (told) => told({ enabled: simulatedPhone.provisioning?.bluetooth }),
  createESPDevice: () => {},

  startScan(_, hear) {
    if (simulatedPhone.provisioning?.failure === 'onScanStartFailed') return hear({ opt: 'onScanStartFailed' })
    found = new Map()
    // A device tells of itself again and again.
    const listen = async () => {
      const mine = scan
      if (simulatedPhone.provisioning?.failure === 'scanFailed') return hear({ opt: 'onFailure' })
      const devices = await nearby<ScannedDevice[]>('devices').catch(() => [])
      for (const device of devices) {
        await pause()
        if (mine !== scan) return
        found.set(device.address!, device)
        hear({ opt: 'onDeviceFound', device })
      }
    }
    scan = setInterval(listen, 5 * PACE)
    void listen()
  },
  stopScan() {
    clearInterval(scan)
    scan = undefined
  },

  connectBLEDevice({ address }) {
    if (!found.has(address) || simulatedPhone.provisioning?.failure === 'unknownAddress') return false
    connected = address
    void answer(
      (told) => connected === address && hearConnection(told),
      ['connection'],
      async () => {
        const isOpen = simulatedPhone.provisioning?.failure !== 'connectionFailed'
        return { opt: 'onEvent', eventType: isOpen ? 1 : 2 }
      },
    ).then(() => {
      if (simulatedPhone.provisioning?.failure === 'connectionLost') hearConnection({ opt: 'onEvent', eventType: 3 })
    })
  },
  disconnectDevice: () => void (connected = ''),

  scanNetworks: (hear) =>
    void answer(hear, ['onWiFiScanFailed'], async () => ({
      opt: 'onWifiListReceived',
      wifiList: await nearby<WifiNetwork[]>('networks'),
    })),

  sendDataToCustomEndPoint: (_, hear) =>
    void answer(hear, ['onFailure'], async () => ({
      opt: 'onSuccess',
      returnData: JSON.stringify(await nearby('identity', { address: connected })),
    })),

  async provision({ ssid, password }, hear) {
    const address = connected
    const { isIn } = await nearby<{ isIn: boolean }>('wifi', { address, ssid, password }).catch(() => ({ isIn: false }))
    const failures = [
      'createSessionFailed',
      'wifiConfigFailed',
      'wifiConfigApplyFailed',
      'provisioningFailedFromDevice',
      'onProvisioningFailed',
    ]
    for (const opt of ['wifiConfigSent', 'wifiConfigApplied']) await pause().then(() => hear({ opt }))
    await answer(hear, failures, async () => ({
      opt: isIn ? 'deviceProvisioningSuccess' : 'provisioningFailedFromDevice',
    }))
  },
}
