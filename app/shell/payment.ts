import { simulatedPhone } from './simulated-phone'

/** ms that a payment takes. */
const DURATION = 2500

/** Plays a payment: true when it has worked. No money moves. */
export async function pay(): Promise<boolean> {
  await new Promise((done) => setTimeout(done, DURATION))
  return simulatedPhone.pays ?? Math.random() < 0.9
}
