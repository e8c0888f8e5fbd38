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
  /** Progress of joining the Wi-Fi, in percent. */
  connectProgress: number
  /** Progress of registering the device with the backend, in percent. */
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
