import { topPage, transition } from './page-stack'

/** ms between the two taps of a slow double tap, and px that the finger strays. */
const QUICK = 500
const NEAR = 30

/** The dialog or sheet that an event is on. */
const layerOf = ({ target }: Event) => (target instanceof Element ? target.closest('.modal-layer') : null)

/**
 * The second tap of two quick ones in the same place was not meant for the page, dialog or sheet that the first one
 * opened. On the way back it counts: whoever taps "back" three times wants to go back three pages.
 */
export function useSecondTaps() {
  let last = { at: -QUICK, x: 0, y: 0, page: topPage(), layer: null as Element | null }

  return (event: MouseEvent) => {
    // From the keyboard.
    if (!event.detail) return
    const { timeStamp: at, clientX: x, clientY: y } = event
    const page = topPage()
    const layer = layerOf(event)
    const isSecond = at - last.at < QUICK && Math.hypot(x - last.x, y - last.y) < NEAR
    const isNews = (page !== last.page && transition.value !== 'back') || (layer && layer !== last.layer)
    if (isSecond && isNews) {
      event.stopPropagation()
      // Nor does it send a form.
      event.preventDefault()
      // Nor does a third.
      Object.assign(last, { at, x, y })
    } else last = { at, x, y, page, layer }
  }
}
