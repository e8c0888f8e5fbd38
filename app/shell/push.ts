import { receiveSignal, simulatedPhone, type PushMessage } from './simulated-phone'

export type { PushMessage }

/** The phone's push service. */
export const pushService = {
  /** The id by which the service knows this installation. Fails where there is no service. */
  async clientId(): Promise<{ cid: string }> {
    if (simulatedPhone.pushClientId === null) throw new Error('getPushClientId:fail no push service')
    return { cid: simulatedPhone.pushClientId }
  },
  onMessage(listener: (message: PushMessage) => void): void {
    receiveSignal('push', (message) => message && listener(message))
  },
  /** What a tapped notification gave when it started the app. */
  launchOptions: (): unknown => simulatedPhone.launchOptions,
}
