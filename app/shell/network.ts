import { watch } from 'vue'
import { createListeners } from './listeners'
import { simulatedPhone, type NetworkType } from './simulated-phone'

export type { NetworkType }

const listeners = createListeners<{ isConnected: boolean; networkType: NetworkType }>('shell/network')

function networkType(): NetworkType {
  if (simulatedPhone.network) return simulatedPhone.network
  if (!navigator.onLine) return 'none'
  const { effectiveType } = (navigator as { connection?: { effectiveType?: string } }).connection ?? {}
  return effectiveType === '2g' || effectiveType === '3g' || effectiveType === '4g' ? effectiveType : 'unknown'
}

export const isConnected = (): boolean => networkType() !== 'none'

const tell = (): void => listeners.notify({ isConnected: isConnected(), networkType: networkType() })

window.addEventListener('online', tell)
window.addEventListener('offline', tell)
watch(() => simulatedPhone.network, tell, { flush: 'sync' })

/** Hears of a lost, changed or regained network until the returned function is called. */
export const onNetworkChange = listeners.add
