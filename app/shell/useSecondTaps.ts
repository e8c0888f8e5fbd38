import { topPage, transition } from './page-stack'

/** ms between the two taps of a slow double tap, and px that the finger strays. */
const QUICK = 500
const NEAR = 30

/** Dialogs and sheets. */
const LAYER = '.modal-layer'

/**
 * The second tap of two quick ones in the same place was not meant for the page, dialog or sheet that the first one
 * opened, nor for the next row's bin, which has moved up into the place of the one that has taken its row away. On the
 * way back it counts: whoever taps "back" three times wants to go back three pages, and whoever has chosen something
 * from a sheet goes on with what lies beneath.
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
    const isNews = (page !== last.page && transition.value !== 'back') || (layer && !last.layers.includes(layer))
    const hasMovedUp = !!button?.ariaLabel && button.ariaLabel === last.button?.ariaLabel && !last.button.isConnected
    if (isSecond && (isNews || hasMovedUp)) {
      event.stopPropagation()
      // Nor does it send a form.
      event.preventDefault()
      // Nor is a third for what was opened.
      Object.assign(last, { at, x, y, button })
    } else last = { at, x, y, page, layers: [...document.querySelectorAll(LAYER)], button }
  }
}
