import { onScopeDispose, ref } from 'vue'

const LONG_PRESS = 800
const TAP = 300
const DOUBLE_TAP = 350
const [SMALLEST, LARGEST, DOUBLE_TAPPED] = [0.5, 5, 2.5]
/** px of movement that end a long press, and a tap. */
const [STEADY, TAP_REACH] = [5, 10]
/** The part of the screen's width that turns the page, and the px per ms that do it sooner. */
const [FAR_ENOUGH, FLICK] = [0.25, 0.4]

interface Point {
  x: number
  y: number
}
const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))
const unzoomed = { scale: 1, tx: 0, ty: 0 }

/** Fingers on the picture in front: pinch, pan, tap, double tap, long press, and a swipe to its neighbours. */
export function usePictureGestures(on: {
  tap(): void
  longPress(): void
  /** False where there is no such neighbour. */
  hasNeighbour(step: 1 | -1): boolean
  turn(step: 1 | -1): void
}) {
  /** Size of the picture in front and its distance from the middle of the screen, in px. */
  const transform = ref(unzoomed)
  /** px that a finger has drawn the pages sideways. */
  const drawn = ref(0)
  const touched = ref(false)

  const fingers = new Map<number, Point>()
  let begun = { at: 0, x: 0, y: 0, distance: 0, ...unzoomed }
  let isPinch = false
  let lastTap = -Infinity
  let longPressTimer: ReturnType<typeof setTimeout> | undefined

  /** Where the first two fingers are: their middle and their distance. */
  function grip() {
    const [first, second = first] = fingers.values()
    return {
      x: (first.x + second.x) / 2,
      y: (first.y + second.y) / 2,
      distance: Math.hypot(first.x - second.x, first.y - second.y),
    }
  }

  function start(event: PointerEvent) {
    ;(event.currentTarget as HTMLElement).setPointerCapture(event.pointerId)
    fingers.set(event.pointerId, { x: event.clientX, y: event.clientY })
    begun = { at: event.timeStamp, ...grip(), ...transform.value }
    touched.value = true
    clearTimeout(longPressTimer)
    isPinch = fingers.size > 1
    if (isPinch) drawn.value = 0
    else longPressTimer = setTimeout(on.longPress, LONG_PRESS)
  }

  function move(event: PointerEvent) {
    if (!fingers.has(event.pointerId)) return
    fingers.set(event.pointerId, { x: event.clientX, y: event.clientY })
    const { x, y, distance } = grip()
    const dx = x - begun.x
    const dy = y - begun.y
    if (Math.abs(dx) > STEADY || Math.abs(dy) > STEADY) clearTimeout(longPressTimer)
    const moved = { scale: begun.scale, tx: begun.tx + dx, ty: begun.ty + dy }
    if (isPinch) {
      // The finger that stays longer than the other moves nothing.
      if (fingers.size < 2) return
      transform.value = { ...moved, scale: clamp((begun.scale * distance) / begun.distance, SMALLEST, LARGEST) }
    } else if (begun.scale > 1) {
      transform.value = moved
    } else if (drawn.value || Math.abs(dx) > Math.max(TAP_REACH, Math.abs(dy))) {
      drawn.value = on.hasNeighbour(dx < 0 ? 1 : -1) ? dx : dx / 3
    }
  }

  function end(event: PointerEvent) {
    if (!fingers.has(event.pointerId)) return
    const { x, y } = grip()
    fingers.delete(event.pointerId)
    clearTimeout(longPressTimer)
    // When it was touched, not when a busy phone came to hear of it.
    const took = event.timeStamp - begun.at
    if (!isPinch && event.type !== 'pointercancel') {
      const steady = Math.abs(x - begun.x) < TAP_REACH && Math.abs(y - begun.y) < TAP_REACH
      if (steady && took < TAP) tapped(event.timeStamp)
      else if (drawn.value) turnPage(took)
    }
    drawn.value = 0
    if (!fingers.size) settle(event.currentTarget as HTMLElement)
  }

  function tapped(now: number) {
    on.tap()
    const isDouble = now - lastTap < DOUBLE_TAP
    lastTap = isDouble ? -Infinity : now
    if (isDouble) transform.value = transform.value.scale > 1.2 ? unzoomed : { ...unzoomed, scale: DOUBLE_TAPPED }
  }

  function turnPage(took: number) {
    const step = drawn.value < 0 ? 1 : -1
    const distance = Math.abs(drawn.value)
    const far = distance > innerWidth * FAR_ENOUGH || distance / took > FLICK
    if (far && on.hasNeighbour(step)) on.turn(step)
  }

  /** A picture hardly larger than the screen fits it again; a larger one cannot be lost beside it. */
  function settle({ clientWidth, clientHeight }: HTMLElement) {
    touched.value = false
    const { scale, tx, ty } = transform.value
    const [right, bottom] = [(clientWidth * (scale - 1)) / 2, (clientHeight * (scale - 1)) / 2]
    transform.value = scale < 1.05 ? unzoomed : { scale, tx: clamp(tx, -right, right), ty: clamp(ty, -bottom, bottom) }
  }

  const forgetZoom = () => void (transform.value = unzoomed)

  onScopeDispose(() => clearTimeout(longPressTimer))

  return { transform, drawn, touched, start, move, end, forgetZoom }
}
