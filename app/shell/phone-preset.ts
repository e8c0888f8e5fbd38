import type { SimulatedPhone } from './simulated-phone'

/** What was set on `window.simulatedPhone` before the app's script ran. */
export const preset: Partial<SimulatedPhone> = window.simulatedPhone ?? {}
