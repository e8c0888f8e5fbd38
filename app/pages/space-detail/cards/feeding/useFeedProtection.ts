import { storage } from '../../../../shell/storage'
import { PROPERTIES } from '../../device-link/properties'
import { useCardHost } from '../host'

const MINUTE = 60_000
const GUARD = 'feeding_guard_minute'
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
    const minutes = PROPERTIES[GUARD].read(link.latest(feederId, GUARD))
    const { lastFeedTime = 0 } = storage.get<{ lastFeedTime?: number } | null>(keyOf(feederId)) ?? {}
    // The phone's clock may have been ahead when the animals were fed.
    const since = Math.abs(Date.now() - lastFeedTime)
    return Math.ceil(Math.max(0, minutes - since / MINUTE))
  }

  /** A feed while the protection lasts does not make it longer. */
  function noteFeed(feederId: string): void {
    if (!getFeedProtectionRemainingTime(feederId)) storage.trySet(keyOf(feederId), { lastFeedTime: Date.now() })
  }

  return { getFeedProtectionRemainingTime, noteFeed }
}
