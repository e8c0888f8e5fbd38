import { setSignalHandler, simulatedPhone, type PushMessage } from './simulated-phone'

export type { PushMessage }

/** The phone's service for push messages. */
export const pushService = {
  /** Returns the id that the push service has given to this installation. Rejects if the phone has no push service. */
  async getClientId(): Promise<{ cid: string }> {
    if (simulatedPhone.pushClientId === null) throw new Error('getPushClientId:fail no push service')
    return { cid: simulatedPhone.pushClientId }
  },
  /** Sets the function that runs when a push message arrives or the user taps it. */
  onMessage(listener: (message: PushMessage) => void): void {
    setSignalHandler('push', (message) => message && listener(message))
  },
  /** Returns the data of the notification that the user has tapped to start the app. */
  getLaunchOptions: (): unknown => simulatedPhone.launchOptions,
}
