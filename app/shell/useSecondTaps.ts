import { topPage, transition } from './page-stack'

/** ms between the two taps of a slow double tap, and px that the finger strays. */
const QUICK = 500
const NEAR = 30

/**
 * The second tap of two quick ones in the same place was not meant for the page that the first one opened. On the way
 * back it counts: whoever taps "back" three times wants to go back three pages.
 */
export function useSecondTaps() {
  let last = { at: -QUICK, x: 0, y: 0, page: topPage() }

  return (event: MouseEvent) => {
    // From the keyboard.
    if (!event.detail) return
    const { timeStamp: at, clientX: x, clientY: y } = event
    const isSecond = at - last.at < QUICK && Math.hypot(x - last.x, y - last.y) < NEAR
    const isMeantForOther = isSecond && last.page !== topPage() && transition.value !== 'back'
    if (isMeantForOther) {
      event.stopPropagation()
      // Nor does it send a form.
      event.preventDefault()
    }
    last = { at, x, y, page: isMeantForOther ? last.page : topPage() }
  }
}
