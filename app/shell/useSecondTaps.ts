import { topPage, transition } from './page-stack'

/** ms between the two taps of a slow double tap. */
export const DOUBLE_TAP = 500
/** px that the finger strays meanwhile. */
const NEAR = 30

/** Dialogs and sheets. */
const LAYER = '.modal-layer'

/** It no longer lies where it was tapped; of what is gone, all sides are 0. */
function hasLeft({ button, x, y }: { button: Element | null; x: number; y: number }): boolean {
  if (!button) return false
  const { left, right, top, bottom } = button.getBoundingClientRect()
  return x < left || x > right || y < top || y > bottom
}

/**
 * The second tap of two quick ones in the same place was not meant for the page, dialog or sheet that the first one
 * opened, nor for what lay beneath one that it closed: under "cancel" may be "save". Nor was it for what has taken the
 * place of the first button: the next row's bin, new rows above "more", another button where "send" was. On the way
 * back from a page it counts on the same icon again: whoever taps "back" three times wants to go back three pages.
 */
export function useSecondTaps() {
  const nothing = { layer: null as Element | null, button: null as Element | null }
  let last = { at: -DOUBLE_TAP, x: 0, y: 0, page: topPage(), ...nothing }

  return (event: MouseEvent) => {
    // From the keyboard.
    if (!event.detail) return
    const { timeStamp: at, clientX: x, clientY: y } = event
    const page = topPage()
    const target = event.target instanceof Element ? event.target : null
    const layer = target?.closest(LAYER) ?? null
    const button = target?.closest('button') ?? null
    const isSecond = at - last.at < DOUBLE_TAP && Math.hypot(x - last.x, y - last.y) < NEAR
    const isSameIcon = !!button?.ariaLabel && button.ariaLabel === last.button?.ariaLabel
    const isNews =
      page === last.page
        ? layer !== last.layer || (button !== last.button && hasLeft(last))
        : transition.value !== 'back' || !isSameIcon
    if (isSecond && isNews) {
      event.stopPropagation()
      // Nor does it send a form.
      event.preventDefault()
      // Nor is a third for what was opened.
      Object.assign(last, { at, x, y })
    } else last = { at, x, y, page, layer, button }
  }
}
