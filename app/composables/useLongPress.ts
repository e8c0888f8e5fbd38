import { onScopeDispose } from 'vue'

/**
 * Tells a finger that rests from one that taps or scrolls. The click that follows a long press is no tap:
 *
 *     <button v-on="press.listeners(photo)" @click="press.wasLong() || open(photo)">
 */
export function useLongPress<What = void>(
  longPressed: (event: PointerEvent, what: What) => void,
  /** Milliseconds until it counts, and how many px the finger may move meanwhile. */
  { after = 350, still = 10 } = {},
) {
  let press: { timer: ReturnType<typeof setTimeout>; x: number; y: number } | undefined
  let wasLong = false

  function end() {
    clearTimeout(press?.timer)
    press = undefined
  }
  function start(event: PointerEvent, what: What) {
    end()
    wasLong = false
    const timer = setTimeout(() => {
      wasLong = true
      longPressed(event, what)
    }, after)
    press = { timer, x: event.clientX, y: event.clientY }
  }
  function move({ clientX, clientY }: PointerEvent) {
    if (press && Math.hypot(clientX - press.x, clientY - press.y) > still) end()
  }
  onScopeDispose(end)

  return {
    listeners: (what: What) => ({
      pointerdown: (event: PointerEvent) => start(event, what),
      pointermove: move,
      pointerup: end,
      pointercancel: end,
      // The phone's own menu for pictures.
      contextmenu: (event: Event) => event.preventDefault(),
    }),
    /** Of the click that is being heard. */
    wasLong() {
      const was = wasLong
      wasLong = false
      return was
    },
  }
}
