import { storage } from '../../../../shell/storage'
import type { Refusal } from '../../device-link/card-device'
import { PROPERTIES } from '../../device-link/properties'
import { useCardHost } from '../host'

const MINUTE = 60_000
const keyOf = (feederId: string) => `feed_protection_${feederId}`

/**
 * For some minutes after a feed the pump rests, so that the animals can eat. How many is a setting of the feeder. A
 * device that feeds rests after its own feeds, any other after those of the space's feeder.
 */
export function useFeedProtection() {
  const { link } = useCardHost()

  function feederOf(deviceId: string): string {
    const feeder = link.cards.get('feeding')
    return feeder?.choices.some(({ id }) => id === deviceId) ? deviceId : (feeder?.id ?? '')
  }

  /** Whole minutes; 0 when nothing is protected. */
  function getFeedProtectionRemainingTime(deviceId: string): number {
    const feederId = feederOf(deviceId)
    const told = (property: 'feeding_guard_minute' | 'feeding_guard_since') =>
      PROPERTIES[property].read(link.latest(feederId, property))
    const { lastFeedTime = 0 } = storage.get<{ lastFeedTime?: number } | null>(keyOf(feederId)) ?? {}
    // Another phone may have fed, or a scene. And a clock may have been ahead when the animals were fed.
    const passed = [lastFeedTime, told('feeding_guard_since')].map((time) => Math.abs(Date.now() - time))
    return Math.ceil(Math.max(0, told('feeding_guard_minute') - Math.min(...passed) / MINUTE))
  }

  /** For whatever would start a pump. */
  function refusalToStart(deviceId: string): Refusal {
    const minutes = getFeedProtectionRemainingTime(deviceId)
    return [minutes > 0, `喂食保护中，${minutes}分钟后可开启水泵`]
  }

  /** A feed while the protection lasts does not make it longer. */
  function noteFeed(feederId: string): void {
    if (!getFeedProtectionRemainingTime(feederId)) storage.trySet(keyOf(feederId), { lastFeedTime: Date.now() })
  }

  return { refusalToStart, noteFeed }
}
