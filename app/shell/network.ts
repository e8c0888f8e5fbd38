import { watch } from 'vue'
import { createListeners } from './listeners'
import { simulatedPhone, type NetworkType } from './simulated-phone'

export type { NetworkType }

const listeners = createListeners<{ isConnected: boolean; networkType: NetworkType }>('shell/network')

function getNetworkType(): NetworkType {
  if (simulatedPhone.network) return simulatedPhone.network
  if (!navigator.onLine) return 'none'
  const { effectiveType } = (navigator as { connection?: { effectiveType?: string } }).connection ?? {}
  return effectiveType === '2g' || effectiveType === '3g' || effectiveType === '4g' ? effectiveType : 'unknown'
}

export const isConnected = (): boolean => getNetworkType() !== 'none'

const notifyNetworkListeners = (): void =>
  listeners.notify({ isConnected: isConnected(), networkType: getNetworkType() })

window.addEventListener('online', notifyNetworkListeners)
window.addEventListener('offline', notifyNetworkListeners)
watch(() => simulatedPhone.network, notifyNetworkListeners, { flush: 'sync' })

/**
 * Adds a listener that runs when the network is lost, changes or returns. Call the returned function to remove it.
 */
export const onNetworkChange = listeners.add
