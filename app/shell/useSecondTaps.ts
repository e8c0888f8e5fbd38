import { topPage, transition } from './page-stack'

/** ms between the two taps of a slow double tap, and px that the finger strays. */
const QUICK = 500
const NEAR = 30

/** Dialogs and sheets. */
const LAYER = '.modal-layer'

const nameOf = (button: Element | null) => button?.ariaLabel || button?.textContent

/**
 * The second tap of two quick ones in the same place was not meant for the page, dialog or sheet that the first one
 * opened, nor for the next row's bin, which has moved up into the place of the one that has taken its row away. On the
 * way back it counts on the same button again: whoever taps "back" three times wants to go back three pages. And whoever
 * has chosen something from a sheet goes on with what lies beneath.
 */
export function useSecondTaps() {
  let last = { at: -QUICK, x: 0, y: 0, page: topPage(), layers: [] as Element[], button: null as Element | null }

  return (event: MouseEvent) => {
    // From the keyboard.
    if (!event.detail) return
    const { timeStamp: at, clientX: x, clientY: y } = event
    const page = topPage()
    const target = event.target instanceof Element ? event.target : null
    const layer = target?.closest(LAYER)
    const button = target?.closest('button') ?? null
    const isSecond = at - last.at < QUICK && Math.hypot(x - last.x, y - last.y) < NEAR
    const isSameAgain = !!button && nameOf(button) === nameOf(last.button)
    const isNews =
      page === last.page
        ? (layer && !last.layers.includes(layer)) || (isSameAgain && !!button.ariaLabel && !last.button!.isConnected)
        : transition.value !== 'back' || !isSameAgain
    if (isSecond && isNews) {
      event.stopPropagation()
      // Nor does it send a form.
      event.preventDefault()
      // Nor is a third for what was opened.
      Object.assign(last, { at, x, y })
    } else last = { at, x, y, page, layers: [...document.querySelectorAll(LAYER)], button }
  }
}
