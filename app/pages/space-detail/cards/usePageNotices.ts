import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { log } from '../../../shell/log'
import { onHide, onShow, usePage } from '../../../shell/page'
import { storage } from '../../../shell/storage'
import { playSound } from '../../../shell/system'
import type { Place } from '../device-link/choices'
import type { DeviceNotice } from '../device-link/frames'

interface PopupMessage extends DeviceNotice {
  id: number
  /** Milliseconds since the epoch. */
  timestamp: number
  dismissed: boolean
  read: boolean
}

/** ms that a notice stays by itself. */
const STAY = 6000
/** More at once would cover the page; the others stand in the notice centre. */
export const MOST_AT_ONCE = 3
/** Years of alarms would fill the phone. */
const MOST_KEPT = 200

const isEmergency = ({ type }: PopupMessage) => type === 'emergency'

/** What the space's devices have to report at once. Each notice pops up once, with a sound; the phone keeps them all. */
export function usePageNotices(place: () => Place) {
  /** Newest first. */
  const messageQueue = shallowRef<readonly PopupMessage[]>([])
  /** The topmost first. An emergency lies on top until it has had its time, so the older one comes before the newer. */
  const activePopups = computed(() => {
    const shown = messageQueue.value.filter(({ dismissed }) => !dismissed)
    return [...shown.filter(isEmergency).reverse(), ...shown.filter((one) => !isEmergency(one))]
  })
  const unreadMessagesCount = computed(() => messageQueue.value.filter(({ read }) => !read).length)
  /** The message centre is open; nothing until it was open once. */
  const showMessageLogModal = ref<boolean>()
  const page = usePage()
  const timers = new Set<ReturnType<typeof setTimeout>>()
  let messageIdCounter = 0

  const storageKey = () => `messageQueue_${place().spaceId}`

  function setMessageQueue(queue: readonly PopupMessage[]): void {
    messageQueue.value = queue
    let kept = queue.slice(0, MOST_KEPT)
    // On a full phone the oldest go first.
    while (!storage.trySet(storageKey(), kept) && kept.length) kept = kept.slice(0, Math.floor(kept.length * 0.8))
  }

  /** What popped up on earlier visits stays down. */
  function loadMessageQueue(key: string): void {
    const stored = storage.get<PopupMessage[]>(key)
    messageQueue.value = Array.isArray(stored) ? stored.map((one) => ({ ...one, dismissed: true })) : []
  }
  watch(storageKey, loadMessageQueue, { immediate: true })

  function showMessagePopup(notice: DeviceNotice): void {
    const id = ++messageIdCounter
    setMessageQueue([{ ...notice, id, timestamp: Date.now(), dismissed: false, read: false }, ...messageQueue.value])
    playSound('/static/music/tishiyin.mp3').catch((error) => log('warn', 'space-detail/notices', '提示音', error))
    if (page?.shown ?? true) startTime(messageQueue.value[0])
  }

  /** Emergencies that lie above this one have their time first. */
  function startTime(popup: PopupMessage): void {
    const turns = isEmergency(popup) ? activePopups.value.filter(isEmergency).indexOf(popup) + 1 : 1
    timers.add(setTimeout(() => dismissPopup(popup.id), STAY * turns))
  }
  function stopTime(): void {
    timers.forEach(clearTimeout)
    timers.clear()
  }

  // What pops up while nobody looks waits.
  onHide(stopTime)
  onShow(() => {
    const waiting = activePopups.value
    waiting.slice(0, MOST_AT_ONCE).forEach(startTime)
    for (const { id } of waiting.slice(MOST_AT_ONCE)) dismissPopup(id)
  })

  /** Ids begin anew with each visit, so an old notice may have the same. */
  function dismissPopup(id: number): void {
    const popup = activePopups.value.find((one) => one.id === id)
    if (!popup) return
    setMessageQueue(messageQueue.value.map((one) => (one === popup ? { ...one, dismissed: true } : one)))
  }

  function markMessagesAsRead(): void {
    if (unreadMessagesCount.value) setMessageQueue(messageQueue.value.map((one) => ({ ...one, read: true })))
  }

  onScopeDispose(stopTime)

  return {
    messageQueue,
    activePopups,
    unreadMessagesCount,
    showMessageLogModal,
    openMessageLog: () => void (showMessageLogModal.value = true),
    closeMessageLog: () => void (showMessageLogModal.value = false),
    showMessagePopup,
    dismissPopup,
    markMessagesAsRead,
    dismissMessage: (message: PopupMessage) => setMessageQueue(messageQueue.value.filter((one) => one !== message)),
    clearMessageQueue: () => setMessageQueue([]),
  }
}

export type PageNotices = ReturnType<typeof usePageNotices>
