import { simulatedPhone } from './simulated-phone'

/** Whether users can pay in this app. */
export const canPay: boolean = true

/** Duration of a simulated payment. */
const DURATION_MS = 2500

/** Simulates a payment, without real money. Resolves to true if it succeeds. */
export async function pay(): Promise<boolean> {
  await new Promise((resolve) => setTimeout(resolve, DURATION_MS))
  return simulatedPhone.pays ?? Math.random() < 0.9
}
