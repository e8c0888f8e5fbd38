import type * as Browser from './payment.ts'

/**
 * The packaged app has no payment service yet. Payments are not simulated there, so that nobody believes they have
 * paid.
 */
export const canPay: typeof Browser.canPay = false
export const pay: typeof Browser.pay = async () => false
