import { computed, ref, shallowRef, watch } from 'vue'
import { log } from '../../../shell/log'
import { usePage } from '../../../shell/page'
import { storage } from '../../../shell/storage'
import { playSound } from '../../../shell/system'
import type { PetAndSpaceIds } from '../device-link/device-choices'
import { isSameAlarm, type DeviceNotice } from '../device-link/device-events'

/** A notice from a device, as it is stored on the phone. */
interface PopupMessage extends DeviceNotice {
  id: number
  /** Time of the event in milliseconds since the epoch. */
  timestamp: number
  /** True if the popup has been on top of the stack, where the user could read it. */
  wasOnTop?: boolean
  dismissed: boolean
  read: boolean
}

/** A popup disappears after it has been on top of the stack for this time. */
const POPUP_DURATION_MS = 6000
/** Older notices don't pop up. Users can still read them in the notice centre. In milliseconds. */
export const MAX_POPUP_AGE_MS = 24 * 3_600_000
/** Limits the stored messages, because years of alarms would fill the phone's storage. */
const MAX_STORED_MESSAGES = 200

const isEmergency = ({ type }: PopupMessage) => type === 'emergency'

/**
 * Returns the notices from the devices of a space, such as alarms. Each new notice pops up once, with a sound. All of
 * them are stored on the phone for the message centre.
 */
export function usePageNotices(getPetAndSpaceIds: () => PetAndSpaceIds) {
  const page = usePage()
  /** All notices, the newest first. */
  const messageQueue = shallowRef<readonly PopupMessage[]>([])
  /**
   * The popups, beginning with the top of the stack. Emergencies come first, then the newest notices. Empty while the
   * page is hidden, so that popups wait until the user can see them.
   */
  const activePopups = computed(() => {
    if (page?.isShown === false) return []
    const waiting = messageQueue.value.filter(
      ({ dismissed, timestamp }) => !dismissed && Date.now() - timestamp < MAX_POPUP_AGE_MS,
    )
    return waiting.sort((a, b) => Number(isEmergency(b)) - Number(isEmergency(a)))
  })
  const unreadMessagesCount = computed(() => messageQueue.value.filter(({ read }) => !read).length)
  /** Whether the message centre is open. Undefined until it is opened for the first time. */
  const showMessageLogModal = ref<boolean>()
  const messageIdCounter = ref(0)

  const getStorageKey = () => `messageQueue_${getPetAndSpaceIds().spaceId}`

  function saveMessageQueue(queue: readonly PopupMessage[]): void {
    let storedQueue = queue.slice(0, MAX_STORED_MESSAGES)
    // If the phone's storage is full, tries again without the oldest fifth.
    while (!storage.trySet(getStorageKey(), storedQueue) && storedQueue.length)
      storedQueue = storedQueue.slice(0, Math.floor(storedQueue.length * 0.8))
    messageQueue.value = queue
  }

  /**
   * Loads the stored notices. Those that the user could read on an earlier visit don't pop up again. All of them get
   * negative ids, because new notices are numbered from 1 again.
   */
  function loadMessageQueue(storageKey: string): void {
    const stored = storage.get<PopupMessage[]>(storageKey)
    const queue = Array.isArray(stored) ? stored : []
    messageQueue.value = queue.map((message, index) => ({
      ...message,
      id: ~index,
      dismissed: message.dismissed || !!message.wasOnTop,
    }))
  }
  watch(getStorageKey, loadMessageQueue, { immediate: true })

  function showMessagePopup(notice: DeviceNotice, timestamp = Date.now()): void {
    // If a device repeats an alarm, the new popup replaces the old one.
    dismissPopups((popup) => isSameAlarm(popup, notice))
    const id = ++messageIdCounter.value
    saveMessageQueue([{ ...notice, id, timestamp, dismissed: false, read: false }, ...messageQueue.value])
  }

  const playNoticeSound = () =>
    playSound('/static/music/tishiyin.mp3').catch((error) => log('warn', 'space-detail/notices', '提示音', error))
  // The watcher runs only once for notices that arrive together, so they make only one sound.
  watch(messageIdCounter, playNoticeSound)

  function dismissPopups(shouldDismiss: (popup: PopupMessage) => boolean): void {
    const shouldDismissNow = (message: PopupMessage) => !message.dismissed && shouldDismiss(message)
    if (!messageQueue.value.some(shouldDismissNow)) return
    saveMessageQueue(
      messageQueue.value.map((message) => (shouldDismissNow(message) ? { ...message, dismissed: true } : message)),
    )
  }
  const dismissPopup = (id: number) => dismissPopups((popup) => popup.id === id)

  /**
   * Dismisses the popup on top of the stack after a while. Users can't read the others yet, so their time starts later.
   */
  function dismissTopPopupLater(popupId: number | undefined, _: unknown, onCleanup: (stopTimer: () => void) => void) {
    if (!popupId) return
    saveMessageQueue(
      messageQueue.value.map((message) => (message.id === popupId ? { ...message, wasOnTop: true } : message)),
    )
    const timer = setTimeout(dismissPopup, POPUP_DURATION_MS, popupId)
    onCleanup(() => clearTimeout(timer))
  }
  watch(() => activePopups.value[0]?.id, dismissTopPopupLater, { immediate: true, flush: 'sync' })

  function markMessagesAsRead(): void {
    if (unreadMessagesCount.value) saveMessageQueue(messageQueue.value.map((message) => ({ ...message, read: true })))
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
    dismissMessage: (removedMessage: PopupMessage) =>
      saveMessageQueue(messageQueue.value.filter((message) => message !== removedMessage)),
    clearMessageQueue: () => saveMessageQueue([]),
  }
}

export type PageNotices = ReturnType<typeof usePageNotices>
