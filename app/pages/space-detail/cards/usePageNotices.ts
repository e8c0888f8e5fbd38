import { computed, ref, shallowRef, watch } from 'vue'
import { log } from '../../../shell/log'
import { usePage } from '../../../shell/page'
import { storage } from '../../../shell/storage'
import { playSound } from '../../../shell/system'
import type { Place } from '../device-link/choices'
import { isSameAlarm, type DeviceNotice } from '../device-link/frames'

interface PopupMessage extends DeviceNotice {
  id: number
  /** When it was raised, in milliseconds since the epoch. */
  timestamp: number
  /** It has lain on top, so that it could be read. */
  wasOnTop?: boolean
  dismissed: boolean
  read: boolean
}

/** ms that a notice lies on top by itself. */
const STAY = 6000
/** ms. What is older stands in the notice centre alone. */
export const NEWS = 24 * 3_600_000
/** Years of alarms would fill the phone. */
const MOST_KEPT = 200

const isEmergency = ({ type }: PopupMessage) => type === 'emergency'

/**
 * What the space's devices have to report at once. Each notice pops up once, with a sound; the phone keeps them all.
 */
export function usePageNotices(place: () => Place) {
  const page = usePage()
  /** Newest first. */
  const messageQueue = shallowRef<readonly PopupMessage[]>([])
  /** The topmost first: an emergency, then the newest. What pops up while nobody looks waits. */
  const activePopups = computed(() => {
    if (page?.isShown === false) return []
    const waiting = messageQueue.value.filter(({ dismissed, timestamp }) => !dismissed && Date.now() - timestamp < NEWS)
    return waiting.sort((one, other) => Number(isEmergency(other)) - Number(isEmergency(one)))
  })
  const unreadMessagesCount = computed(() => messageQueue.value.filter(({ read }) => !read).length)
  /** The message centre is open; nothing until it was open once. */
  const showMessageLogModal = ref<boolean>()
  const messageIdCounter = ref(0)

  const storageKey = () => `messageQueue_${place().spaceId}`

  function setMessageQueue(queue: readonly PopupMessage[]): void {
    let kept = queue.slice(0, MOST_KEPT)
    // On a full phone the oldest go first.
    while (!storage.trySet(storageKey(), kept) && kept.length) kept = kept.slice(0, Math.floor(kept.length * 0.8))
    messageQueue.value = queue
  }

  /** Only what nobody could read on earlier visits still pops up. Its id may be given again, so it gets another. */
  function loadMessageQueue(key: string): void {
    const stored = storage.get<PopupMessage[]>(key)
    const queue = Array.isArray(stored) ? stored : []
    messageQueue.value = queue.map((one, place) => ({ ...one, id: ~place, dismissed: one.dismissed || !!one.wasOnTop }))
  }
  watch(storageKey, loadMessageQueue, { immediate: true })

  function showMessagePopup(notice: DeviceNotice, timestamp = Date.now()): void {
    // A device that goes on about the same has one card.
    dismissPopups((one) => isSameAlarm(one, notice))
    const id = ++messageIdCounter.value
    setMessageQueue([{ ...notice, id, timestamp, dismissed: false, read: false }, ...messageQueue.value])
  }

  // Several at once make one sound.
  watch(messageIdCounter, () =>
    playSound('/static/music/tishiyin.mp3').catch((error) => log('warn', 'space-detail/notices', '提示音', error)),
  )

  // Only the topmost can be read: those beneath have their time after it.
  watch(
    () => activePopups.value[0]?.id,
    (id, _, onCleanup) => {
      if (!id) return
      setMessageQueue(messageQueue.value.map((one) => (one.id === id ? { ...one, wasOnTop: true } : one)))
      const timer = setTimeout(dismissPopup, STAY, id)
      onCleanup(() => clearTimeout(timer))
    },
    { immediate: true, flush: 'sync' },
  )

  function dismissPopups(isMeant: (popup: PopupMessage) => boolean): void {
    const isOver = (one: PopupMessage) => !one.dismissed && isMeant(one)
    if (!messageQueue.value.some(isOver)) return
    setMessageQueue(messageQueue.value.map((one) => (isOver(one) ? { ...one, dismissed: true } : one)))
  }
  const dismissPopup = (id: number) => dismissPopups((one) => one.id === id)

  function markMessagesAsRead(): void {
    if (unreadMessagesCount.value) setMessageQueue(messageQueue.value.map((one) => ({ ...one, read: true })))
  }

  return {
    messageQueue,
    activePopups,
    unreadMessagesCount,
    showMessageLogModal,
    openMessageLog: () => void (showMessageLogModal.value = true),
    closeMessageLog: () => void (showMessageLogModal.value = false),
    showMessagePopup,
    dismissPopup,
    dismissPopups,
    markMessagesAsRead,
    dismissMessage: (message: PopupMessage) => setMessageQueue(messageQueue.value.filter((one) => one !== message)),
    clearMessageQueue: () => setMessageQueue([]),
  }
}

export type PageNotices = ReturnType<typeof usePageNotices>
