import { shallowReactive } from 'vue'
import type { DeviceBindData } from '../../data/devices/new-device'
import type { ScannedDevice, WifiNetwork } from '../../shell/provisioning'
import type { CancellationScope } from './cancellation-scope'

/** The stages of adding a device, from the search to the result. Each has its own view. */
export type Stage = 'search' | 'connecting' | 'networks' | 'provisioning' | 'retry' | 'failed' | 'done'

const createInitialPairingState = () => ({
  stage: 'search' as Stage,
  selectedDevice: null as ScannedDevice | null,
  /**
   * Step of the connection. 1: the phone connects by Bluetooth. 2: the device searches for Wi-Fi networks. 3: it has
   * found some.
   */
  connectingStep: 0,
  isScanningWifi: false,
  wifiList: [] as WifiNetwork[],
  /** Explains why `wifiList` is empty. */
  wifiErrorMessage: '',
  wifiName: '',
  wifiPassword: '',
  /**
   * Step of joining the Wi-Fi. 1: the device has received the network's name and password. 2: it is joining the
   * network. 3: it has joined.
   */
  provisionStep: 0,
  provisionFailedReason: '',
  provisionFailedType: '' as '' | 'disconnect' | 'timeout',
  /** Identifies the device to the backend. Null until the device has sent it. */
  deviceBindData: null as DeviceBindData | null,
  /** Whether the device was added to the user's account, or to a space too. */
  boundTo: 'nobody' as 'nobody' | 'account' | 'space',
})

/**
 * State of the device that is being added. It is reset when the user selects another device or returns to the search.
 */
export function usePairing(pageScope: CancellationScope) {
  const state = shallowReactive(createInitialPairingState())
  let scope = pageScope.createChild()

  function selectDevice(device: ScannedDevice | null) {
    scope.end()
    scope = pageScope.createChild()
    Object.assign(state, createInitialPairingState(), { selectedDevice: device })
  }

  return {
    state,
    get scope() {
      return scope
    },
    selectDevice,
    deselectDevice: () => selectDevice(null),
  }
}
export type Pairing = ReturnType<typeof usePairing>
