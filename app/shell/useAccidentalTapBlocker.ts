import { topPage, transition } from './page-stack'

/** Two taps within this time, in ms, count as a double tap. */
export const DOUBLE_TAP_MS = 500
/** Largest distance between the two taps of a double tap, in px. */
const MAX_TAP_DISTANCE = 30

/** Matches dialogs and sheets. */
const LAYER_SELECTOR = '.modal-layer'

/**
 * Whether the tapped button is no longer under the finger, because it has moved or was removed. Browsers report the
 * position 0 for removed elements.
 */
function hasButtonMoved({ button, x, y }: { button: Element | null; x: number; y: number }): boolean {
  if (!button) return false
  const { left, right, top, bottom } = button.getBoundingClientRect()
  return x < left || x > right || y < top || y > bottom
}

/**
 * Returns a click handler that blocks the second tap of a double tap if the first tap has changed what is under the
 * finger. The first tap may have opened a page or dialog, closed a dialog (there may be "save" below "cancel"), or
 * moved another button there, such as the delete button of the next row. Two taps on the same icon, such as "back",
 * both count if the first one has closed a page, because some users tap "back" three times to go back three pages.
 */
export function useAccidentalTapBlocker() {
  const noTarget = { layer: null as Element | null, button: null as Element | null }
  let lastTap = { at: -DOUBLE_TAP_MS, x: 0, y: 0, page: topPage(), ...noTarget }

  return function blockAccidentalTap(event: MouseEvent) {
    // Ignores clicks from the keyboard.
    if (!event.detail) return
    const { timeStamp: at, clientX: x, clientY: y } = event
    const page = topPage()
    const target = event.target instanceof Element ? event.target : null
    const layer = target?.closest(LAYER_SELECTOR) ?? null
    const button = target?.closest('button') ?? null
    const isSecond = at - lastTap.at < DOUBLE_TAP_MS && Math.hypot(x - lastTap.x, y - lastTap.y) < MAX_TAP_DISTANCE
    const isSameIcon = !!button?.ariaLabel && button.ariaLabel === lastTap.button?.ariaLabel
    const isNewTarget =
      page === lastTap.page
        ? layer !== lastTap.layer || (button !== lastTap.button && hasButtonMoved(lastTap))
        : transition.value !== 'back' || !isSameIcon
    if (isSecond && isNewTarget) {
      event.stopPropagation()
      // Prevents the blocked tap from submitting a form.
      event.preventDefault()
      // Keeps the target of the first tap, so that a third quick tap is blocked too.
      Object.assign(lastTap, { at, x, y })
    } else lastTap = { at, x, y, page, layer, button }
  }
}
