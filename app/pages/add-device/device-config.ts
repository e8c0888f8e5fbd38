/** Data for the seven panels of `ConfigSteps`. */
export interface DeviceConfig {
  deviceInfo: { image: string; name: string; type: string }
  steps: string[]
  /** Index of the visible panel. With null, none is shown. */
  currentStep: number | null
  pets: { id: number; avatar?: string; name: string }[]
  selectedPet: { id: number; name: string } | null
  wifiSupported: boolean
  wifiInitialized: boolean
  loadingWifi: boolean
  wifiList: { ssid: string; signal: number; secured: boolean }[]
  selectedWifi: { ssid: string } | null
  lastError: string
  showDebugInfo: boolean
  systemInfo: { platform: string; system: string }
  /** How far the device is in joining the Wi-Fi, and then in being registered, in percent. */
  connectProgress: number
  registerProgress: number
}

export const createEmptyDeviceConfig = (): DeviceConfig => ({
  deviceInfo: { image: '', name: '', type: '' },
  steps: [],
  currentStep: null,
  pets: [],
  selectedPet: null,
  wifiSupported: false,
  wifiInitialized: false,
  loadingWifi: false,
  wifiList: [],
  selectedWifi: null,
  lastError: '',
  showDebugInfo: false,
  systemInfo: { platform: '', system: '' },
  connectProgress: 0,
  registerProgress: 0,
})
