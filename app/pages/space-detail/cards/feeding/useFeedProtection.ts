import { storage } from '../../../../shell/storage'
import type { Refusal } from '../../device-link/card-device'
import { PROPERTIES } from '../../device-link/properties'
import { useCardContext } from '../card-context'

const MINUTE = 60_000
const buildStorageKey = (feederId: string) => `feed_protection_${feederId}`

/**
 * Prevents users from starting a pump in the first minutes after a feed, so that the animals can eat. The feeder stores
 * the number of minutes, and turns its own pump off when it feeds. The pumps of other devices can't be started after a
 * feed of the feeder that is selected on the feeding card.
 */
export function useFeedProtection() {
  const { link } = useCardContext()

  /** Returns the id of the feeder after whose feeds the pump of a device can't be started, or "" if there is none. */
  function getFeederId(deviceId: string): string {
    const feeder = link.devicesByCard.get('feeding')
    return feeder?.availableDevices.some(({ id }) => id === deviceId) ? deviceId : (feeder?.id ?? '')
  }

  /** Returns for how many whole minutes the pump of a device must stay off. 0 means that it may run. */
  function getFeedProtectionRemainingTime(deviceId: string): number {
    const feederId = getFeederId(deviceId)
    const getReportedValue = (property: 'feeding_guard_minute' | 'feeding_guard_since') =>
      PROPERTIES[property].parse(link.getReportedValue(feederId, property))
    const { lastFeedTime = 0 } = storage.get<{ lastFeedTime?: number } | null>(buildStorageKey(feederId)) ?? {}
    // This phone knows only its own feeds. The feeder also reports those of other phones and of scenes. If a time is in
    // the future because a clock was wrong, `Math.abs` treats it as past, so that the pump isn't blocked for too long.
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
