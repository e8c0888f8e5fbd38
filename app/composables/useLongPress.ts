import { onScopeDispose } from 'vue'

interface LongPressOptions {
  /** Minimum duration of a long press in milliseconds. */
  duration?: number
  /** How many px the finger may move in this time. */
  maxMove?: number
}

/** Prevents the phone's own menu for pictures. */
const preventPictureMenu = (event: Event) => event.preventDefault()

/**
 * Detects long presses. After a long press the browser also sends a click, which must be ignored:
 *
 *     <button v-on="press.getListeners(photo)" @click="press.wasLongPress() || open(photo)">
 */
export function useLongPress<Target = void>(
  onLongPress: (event: PointerEvent, target: Target) => void,
  { duration = 350, maxMove = 10 }: LongPressOptions = {},
) {
  let currentPress: { timer: ReturnType<typeof setTimeout>; x: number; y: number } | undefined
  let wasLongPress = false

  function endPress() {
    clearTimeout(currentPress?.timer)
    currentPress = undefined
  }
  function startPress(event: PointerEvent, target: Target) {
    endPress()
    wasLongPress = false
    const timer = setTimeout(() => {
      wasLongPress = true
      onLongPress(event, target)
    }, duration)
    currentPress = { timer, x: event.clientX, y: event.clientY }
  }
  function endPressIfFingerMoved({ clientX, clientY }: PointerEvent) {
    if (currentPress && Math.hypot(clientX - currentPress.x, clientY - currentPress.y) > maxMove) endPress()
  }
  onScopeDispose(endPress)

  return {
    /** Returns the event listeners for an element. `target` is passed to `onLongPress`. */
    getListeners(target: Target) {
      const startPressOnTarget = (event: PointerEvent) => startPress(event, target)
      return {
        pointerdown: startPressOnTarget,
        pointermove: endPressIfFingerMoved,
        pointerup: endPress,
        pointercancel: endPress,
        contextmenu: preventPictureMenu,
      }
    },
    /**
     * Whether the current click ends a long press. Call it once in each click handler, because it resets the result.
     */
    wasLongPress() {
      const result = wasLongPress
      wasLongPress = false
      return result
    },
  }
}
