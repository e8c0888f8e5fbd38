import { shallowReactive } from 'vue'
import type { DeviceBindData } from '../../data/devices/new-device'
import type { ScannedDevice, WifiNetwork } from '../../shell/provisioning'
import type { Life } from './life'

/** Where the user is on the way from a found device to one of their own. */
export type Stage = 'search' | 'connecting' | 'networks' | 'provisioning' | 'retry' | 'failed' | 'done'

const nothing = () => ({
  stage: 'search' as Stage,
  selectedDevice: null as ScannedDevice | null,
  /** 1: connecting by Bluetooth, 2: the device looks for networks, 3: it has found some. */
  connectingStep: 0,
  isScanningWifi: false,
  wifiList: [] as WifiNetwork[],
  /** Why there are none. */
  wifiTrouble: '',
  wifiName: '',
  wifiPassword: '',
  /** 1: the device has the network's name and password, 2: it uses them, 3: it is in. */
  provisionStep: 0,
  provisionFailedReason: '',
  provisionFailedType: '' as '' | 'disconnect' | 'timeout',
  /** Null until the device has said who it is. */
  deviceBindData: null as DeviceBindData | null,
  /** Whose the device has become. */
  boundTo: 'nobody' as 'nobody' | 'account' | 'space',
})

/**
 * All that is known about the one device that is being added. It goes when another one is tapped, or none is wanted.
 */
export function usePairing(page: Life) {
  const state = shallowReactive(nothing())
  let life = page.begin()

  function begin(device: ScannedDevice | null) {
    life.end()
    life = page.begin()
    Object.assign(state, nothing(), { selectedDevice: device })
  }

  return {
    state,
    get life() {
      return life
    },
    begin,
    end: () => begin(null),
  }
}
export type Pairing = ReturnType<typeof usePairing>
