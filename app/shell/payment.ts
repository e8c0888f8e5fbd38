import { simulatedPhone } from './simulated-phone'

/** Whether there is any way to pay. */
export const canPay: boolean = true

/** ms that a payment takes. */
const DURATION = 2500

/** Plays a payment: true when it has worked. No money moves. */
export async function pay(): Promise<boolean> {
  await new Promise((done) => setTimeout(done, DURATION))
  return simulatedPhone.pays ?? Math.random() < 0.9
}
