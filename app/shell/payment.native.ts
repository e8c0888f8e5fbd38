import type * as Browser from './payment.ts'

/** No payment service stands behind a package yet, and nobody is to believe that they have paid. */
export const canPay: typeof Browser.canPay = false
export const pay: typeof Browser.pay = async () => false
