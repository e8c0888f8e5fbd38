import { storage } from '../../../../shell/storage'
import type { Refusal } from '../../device-link/card-device'
import { PROPERTIES } from '../../device-link/properties'
import { useCardContext } from '../card-context'

const MINUTE = 60_000
const buildStorageKey = (feederId: string) => `feed_protection_${feederId}`

/**
 * Prevents users from starting a pump in the first minutes after a feed, so that the animals can eat. The feeder stores
 * the number of minutes, and turns its own pump off when it feeds. For the pumps of other devices, the feeds of the
 * feeder on the feeding card count.
 */
export function useFeedProtection() {
  const { link } = useCardContext()

  /**
   * Returns the id of the feeder whose feeds stop the pump of a device: the device itself if it can feed, otherwise the
   * feeder on the feeding card. Returns "" if there is no feeder.
   */
  function getFeederIdForPump(deviceId: string): string {
    const feeder = link.devicesByCard.get('feeding')
    return feeder?.availableDevices.some(({ id }) => id === deviceId) ? deviceId : (feeder?.id ?? '')
  }

  /** Returns for how many whole minutes the pump of a device must stay off. 0 means that it may run. */
  function getFeedProtectionRemainingTime(deviceId: string): number {
    const feederId = getFeederIdForPump(deviceId)
    const getReportedValue = (property: 'feeding_guard_minute' | 'feeding_guard_since') =>
      PROPERTIES[property].parse(link.getReportedValue(feederId, property))
    const { lastFeedTime = 0 } = storage.get<{ lastFeedTime?: number } | null>(buildStorageKey(feederId)) ?? {}
    // The phone has only stored its own feeds. The feeder also reports those of other phones and of scenes. If a clock
    // was wrong, a feed can be in the future. `Math.abs` then prevents that the pump is blocked for too long.
    const elapsedTimes = [lastFeedTime, getReportedValue('feeding_guard_since')].map((time) =>
      Math.abs(Date.now() - time),
    )
    return Math.ceil(Math.max(0, getReportedValue('feeding_guard_minute') - Math.min(...elapsedTimes) / MINUTE))
  }

  /** Returns the reason why a pump must not start now. Use it in the `refusals` of each operation that starts one. */
  function getPumpStartRefusal(deviceId: string): Refusal {
    const minutes = getFeedProtectionRemainingTime(deviceId)
    return [minutes > 0, `喂食保护中，${minutes}分钟后可开启水泵`]
  }

  /** Saves the time of a feed. A second feed while the pump is still off is ignored, so it doesn't extend the pause. */
  function saveFeedTime(feederId: string): void {
    if (!getFeedProtectionRemainingTime(feederId))
      storage.trySet(buildStorageKey(feederId), { lastFeedTime: Date.now() })
  }

  return { getPumpStartRefusal, saveFeedTime }
}
