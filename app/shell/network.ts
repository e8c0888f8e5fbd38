import { watch } from 'vue'
import { simulatedPhone, type NetworkType } from './simulated-phone'

export type { NetworkType }

type Listener = (state: { isConnected: boolean; networkType: NetworkType }) => void
const listeners = new Set<Listener>()

export function networkType(): NetworkType {
  if (simulatedPhone.network) return simulatedPhone.network
  if (!navigator.onLine) return 'none'
  const { effectiveType } = (navigator as { connection?: { effectiveType?: string } }).connection ?? {}
  return effectiveType === '2g' || effectiveType === '3g' || effectiveType === '4g' ? effectiveType : 'unknown'
}

export const isConnected = (): boolean => networkType() !== 'none'

function tell(): void {
  const state = { isConnected: isConnected(), networkType: networkType() }
  for (const listener of [...listeners]) listener(state)
}

window.addEventListener('online', tell)
window.addEventListener('offline', tell)
watch(() => simulatedPhone.network, tell, { flush: 'sync' })

/** Hears of a lost, changed or regained network until the returned function is called. */
export function onNetworkChange(listener: Listener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
