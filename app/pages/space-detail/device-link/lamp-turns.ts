import { LAMP, OF_LAMP } from './device-store'

/**
 * A device with several lamps takes an order for the one that is chosen when it arrives; the user means the one on the
 * screen. So neither the choice of a lamp nor an order for it overtakes the other on its way.
 */
export function createLampTurns() {
  /** By device, while they are under way. */
  const choices = new Map<string, Promise<unknown>>()
  const orders = new Map<string, Promise<unknown>>()

  return function afterOthers<Reply>(deviceId: string, property: string, send: () => Promise<Reply>): Promise<Reply> {
    const isChoice = property === LAMP
    if (!isChoice && !OF_LAMP.includes(property)) return send()
    const [own, others] = isChoice ? [choices, orders] : [orders, choices]
    const sent = others.get(deviceId)?.then(send) ?? send()
    // An order must not go out when the choice of its lamp has failed; a choice goes out whatever became of the orders.
    const all = isChoice ? sent : Promise.allSettled([own.get(deviceId), sent])
    const forget = () => void (own.get(deviceId) === all && own.delete(deviceId))
    own.set(deviceId, all)
    all.then(forget, forget)
    return sent
  }
}
