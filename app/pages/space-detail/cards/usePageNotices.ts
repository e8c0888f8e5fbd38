import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import type { ThingEvent } from '../../../data/device'
import { eventConfigOf } from '../../../data/device-messages'
import { log } from '../../../shell/log'
import { storage } from '../../../shell/storage'
import { playSound } from '../../../shell/system'
import type { DeviceNotice, LinkHost } from '../device-link/types'

interface PopupMessage extends DeviceNotice {
  id: number
  /** Milliseconds since the epoch. */
  timestamp: number
  dismissed: boolean
  read: boolean
}

interface Needs {
  place: LinkHost['place']
  /** The selected device's events; known only once its product is. */
  eventsMetadata: () => readonly ThingEvent[]
}

/** ms that a notice stays by itself. */
const STAY = 6000

/** What the space's devices have to report at once. Each notice pops up once, with a sound; the phone keeps them all. */
export function usePageNotices({ place, eventsMetadata }: Needs) {
  /** Newest first. */
  const messageQueue = shallowRef<readonly PopupMessage[]>([])
  const activePopups = computed(() => messageQueue.value.filter(({ dismissed }) => !dismissed))
  const unreadMessagesCount = computed(() => messageQueue.value.filter(({ read }) => !read).length)
  /** The message centre is open; nothing until it was open once. */
  const showMessageLogModal = ref<boolean>()
  const timers = new Set<ReturnType<typeof setTimeout>>()
  let messageIdCounter = 0
  let loadedKey = ''

  const storageKey = () => `messageQueue_${place().spaceId}`

  function setMessageQueue(queue: readonly PopupMessage[]): void {
    messageQueue.value = queue
    let kept = queue
    // On a full phone the oldest go first.
    while (!storage.trySet(storageKey(), kept) && kept.length) kept = kept.slice(0, Math.floor(kept.length * 0.8))
  }

  /** Once for each space: what popped up on earlier visits stays down. */
  function loadMessageQueue(): void {
    if (loadedKey === storageKey()) return
    loadedKey = storageKey()
    const stored = storage.get<PopupMessage[]>(loadedKey)
    messageQueue.value = Array.isArray(stored) ? stored.map((one) => ({ ...one, dismissed: true })) : []
  }

  function showMessagePopup(notice: DeviceNotice): void {
    const id = ++messageIdCounter
    setMessageQueue([{ ...notice, id, timestamp: Date.now(), dismissed: false, read: false }, ...messageQueue.value])
    playSound('/static/music/tishiyin.mp3').catch((error) => log('warn', 'space-detail/notices', '提示音', error))
    const timer = setTimeout(() => {
      timers.delete(timer)
      dismissPopup(id)
    }, STAY)
    timers.add(timer)
  }

  /** Ids begin anew with each visit, so an old notice may have the same. */
  function dismissPopup(id: number): void {
    const popup = activePopups.value.find((one) => one.id === id)
    if (!popup) return
    setMessageQueue(messageQueue.value.map((one) => (one === popup ? { ...one, dismissed: true } : one)))
  }

  function markMessagesAsRead(): void {
    if (unreadMessagesCount.value) setMessageQueue(messageQueue.value.map((one) => ({ ...one, read: true })))
  }

  onScopeDispose(() => timers.forEach(clearTimeout))

  return {
    messageQueue,
    activePopups,
    unreadMessagesCount,
    showMessageLogModal,
    openMessageLog: () => void (showMessageLogModal.value = true),
    closeMessageLog: () => void (showMessageLogModal.value = false),
    getEventConfig: (eventId: string) => eventConfigOf(eventId, eventsMetadata()),
    loadMessageQueue,
    showMessagePopup,
    dismissPopup,
    markMessagesAsRead,
    dismissMessage: (message: PopupMessage) => setMessageQueue(messageQueue.value.filter((one) => one !== message)),
    clearMessageQueue: () => setMessageQueue([]),
  }
}

export type PageNotices = ReturnType<typeof usePageNotices>
