import { storage } from '../../../../shell/storage'
import type { Refusal } from '../../device-link/card-device'
import { PROPERTIES } from '../../device-link/properties'
import { useCardHost } from '../host'

const MINUTE = 60_000
const buildStorageKey = (feederId: string) => `feed_protection_${feederId}`

/**
 * Keeps pumps off for some minutes after a feed, so that the animals can eat. The feeder stores the number of minutes.
 * If a device can feed, only its own feeds stop its pump. For other devices, those of the feeder on the feeding card
 * count.
 */
export function useFeedProtection() {
  const { link } = useCardHost()

  /** Returns the id of the feeder whose feeds stop the pump of a device, or an empty text if there is none. */
  function getFeederId(deviceId: string): string {
    const feeder = link.cards.get('feeding')
    return feeder?.choices.some(({ id }) => id === deviceId) ? deviceId : (feeder?.id ?? '')
  }

  /** Returns for how many whole minutes the pump of a device must stay off. 0 means that it may run. */
  function getFeedProtectionRemainingTime(deviceId: string): number {
    const feederId = getFeederId(deviceId)
    const readLatest = (property: 'feeding_guard_minute' | 'feeding_guard_since') =>
      PROPERTIES[property].read(link.latest(feederId, property))
    const { lastFeedTime = 0 } = storage.get<{ lastFeedTime?: number } | null>(buildStorageKey(feederId)) ?? {}
    // This phone knows only its own feeds. The feeder also reports those of other phones and of scenes. A time may be
    // in the future, if the clock was wrong when it was saved. `Math.abs` then prevents an endless protection.
    const elapsedTimes = [lastFeedTime, readLatest('feeding_guard_since')].map((time) => Math.abs(Date.now() - time))
    return Math.ceil(Math.max(0, readLatest('feeding_guard_minute') - Math.min(...elapsedTimes) / MINUTE))
  }

  /** Returns the reason why a pump must not start now. Use it in the `refusals` of each operation that starts one. */
  function getPumpStartRefusal(deviceId: string): Refusal {
    const minutes = getFeedProtectionRemainingTime(deviceId)
    return [minutes > 0, `喂食保护中，${minutes}分钟后可开启水泵`]
  }

  /** Saves that a device has just fed. A feed while the pump is already off doesn't keep it off for longer. */
  function saveFeedTime(feederId: string): void {
    if (!getFeedProtectionRemainingTime(feederId))
      storage.trySet(buildStorageKey(feederId), { lastFeedTime: Date.now() })
  }

  return { getPumpStartRefusal, saveFeedTime }
}
