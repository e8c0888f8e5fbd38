import { computed } from 'vue'
import { storage } from '../../../../shell/storage'
import { useCardHost } from '../host'

const MINUTE = 60_000

/** For some minutes after a feed the pump rests, so that the animals can eat. How many is a setting of the feeder. */
export function useFeedProtection() {
  const { link, place, lastFeedTime } = useCardHost()
  const { petId } = place()
  const key = `feed_protection_${petId}`
  // A pet's page remembers it from visit to visit.
  if (petId && !lastFeedTime.value) {
    lastFeedTime.value = storage.get<{ lastFeedTime?: number } | null>(key)?.lastFeedTime ?? 0
  }

  /** Minutes; 0 is off. */
  const feedProtectionTime = computed(() => link.cards.get('feeding')?.value('feeding_guard_minute') ?? 0)

  /** Whole minutes; 0 when nothing is protected. */
  function getFeedProtectionRemainingTime(): number {
    const left = feedProtectionTime.value - (Date.now() - lastFeedTime.value) / MINUTE
    return feedProtectionTime.value && left > 0 ? Math.ceil(left) : 0
  }

  /** A feed while the protection lasts does not make it longer. */
  function noteFeed(): void {
    if (getFeedProtectionRemainingTime()) return
    lastFeedTime.value = Date.now()
    if (petId) storage.trySet(key, { lastFeedTime: lastFeedTime.value })
  }

  return { feedProtectionTime, getFeedProtectionRemainingTime, noteFeed }
}
