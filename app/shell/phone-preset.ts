import type { SimulatedPhone } from './simulated-phone'

/** Settings that a test or developer has put into `window.simulatedPhone` before the app's script runs. */
export const preset: Partial<SimulatedPhone> = window.simulatedPhone ?? {}
