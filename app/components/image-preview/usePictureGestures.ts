import { onScopeDispose, ref } from 'vue'

const LONG_PRESS_MS = 800
const MAX_TAP_MS = 300
const MAX_DOUBLE_TAP_MS = 350
const [MIN_SCALE, MAX_SCALE, DOUBLE_TAP_SCALE] = [0.5, 5, 2.5]
/** How far a finger may move during a long press, and during a tap, in px. */
const [MAX_LONG_PRESS_MOVE, MAX_TAP_MOVE] = [5, 10]
/**
 * Minimum length of a swipe as a share of the screen's width, and minimum speed in px per ms. A swipe that reaches one
 * of them shows the next picture.
 */
const [MIN_SWIPE_WIDTH, MIN_FLICK_SPEED] = [0.25, 0.4]

interface Point {
  x: number
  y: number
}
const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))
const UNZOOMED = { scale: 1, tx: 0, ty: 0 }

/**
 * Handles touches on the current picture: pinching and double taps zoom, dragging moves a zoomed picture, and swiping
 * shows the next or previous one.
 */
export function usePictureGestures(callbacks: {
  toggleToolbar(): void
  reportLongPress(): void
  /** Whether there is a next (1) or previous (-1) picture. */
  hasNeighbourPicture(step: 1 | -1): boolean
  turnPage(step: 1 | -1): void
}) {
  /** Zoom factor of the current picture, and how far it was moved from the centre of the screen, in px. */
  const transform = ref(UNZOOMED)
  /** How far a finger has dragged the row of pictures sideways, in px. */
  const dragOffset = ref(0)
  const isTouched = ref(false)

  const fingers = new Map<number, Point>()
  let gestureStart = { time: 0, x: 0, y: 0, distance: 0, ...UNZOOMED }
  let isPinch = false
  let lastTapTime = -Infinity
  let longPressTimer: ReturnType<typeof setTimeout> | undefined

  /** Returns the point between the first two fingers, and their distance. With one finger, the distance is 0. */
  function measureFingerCentreAndDistance() {
    const [first, second = first] = fingers.values()
    return {
      x: (first.x + second.x) / 2,
      y: (first.y + second.y) / 2,
      distance: Math.hypot(first.x - second.x, first.y - second.y),
    }
  }

  function startGesture(event: PointerEvent) {
    ;(event.currentTarget as HTMLElement).setPointerCapture(event.pointerId)
    fingers.set(event.pointerId, { x: event.clientX, y: event.clientY })
    gestureStart = { time: event.timeStamp, ...measureFingerCentreAndDistance(), ...transform.value }
    isTouched.value = true
    clearTimeout(longPressTimer)
    isPinch = fingers.size > 1
    if (isPinch) dragOffset.value = 0
    else longPressTimer = setTimeout(callbacks.reportLongPress, LONG_PRESS_MS)
  }

  function updateGesture(event: PointerEvent) {
    if (!fingers.has(event.pointerId)) return
    fingers.set(event.pointerId, { x: event.clientX, y: event.clientY })
    const { x, y, distance } = measureFingerCentreAndDistance()
    const dx = x - gestureStart.x
    const dy = y - gestureStart.y
    if (Math.abs(dx) > MAX_LONG_PRESS_MOVE || Math.abs(dy) > MAX_LONG_PRESS_MOVE) clearTimeout(longPressTimer)
    const moved = { scale: gestureStart.scale, tx: gestureStart.tx + dx, ty: gestureStart.ty + dy }
    if (isPinch) {
      // After a pinch, one finger may still touch the screen. It must not move the picture.
      if (fingers.size < 2) return
      transform.value = {
        ...moved,
        scale: clamp((gestureStart.scale * distance) / gestureStart.distance, MIN_SCALE, MAX_SCALE),
      }
    } else if (gestureStart.scale > 1) {
      transform.value = moved
    } else if (dragOffset.value || Math.abs(dx) > Math.max(MAX_TAP_MOVE, Math.abs(dy))) {
      dragOffset.value = callbacks.hasNeighbourPicture(dx < 0 ? 1 : -1) ? dx : dx / 3
    }
  }

  function endGesture(event: PointerEvent) {
    if (!fingers.has(event.pointerId)) return
    const { x, y } = measureFingerCentreAndDistance()
    fingers.delete(event.pointerId)
    clearTimeout(longPressTimer)
    // Compares the times at which the events happened, because a busy phone may handle them late.
    const duration = event.timeStamp - gestureStart.time
    if (!isPinch && event.type !== 'pointercancel') {
      const isSteady = Math.abs(x - gestureStart.x) < MAX_TAP_MOVE && Math.abs(y - gestureStart.y) < MAX_TAP_MOVE
      if (isSteady && duration < MAX_TAP_MS) toggleToolbarOrZoom(event.timeStamp)
      else if (dragOffset.value) finishSwipe(duration)
    }
    dragOffset.value = 0
    if (!fingers.size) keepPictureOnScreen(event.currentTarget as HTMLElement)
  }

  function toggleToolbarOrZoom(time: number) {
    callbacks.toggleToolbar()
    const isDouble = time - lastTapTime < MAX_DOUBLE_TAP_MS
    lastTapTime = isDouble ? -Infinity : time
    if (isDouble) transform.value = transform.value.scale > 1.2 ? UNZOOMED : { ...UNZOOMED, scale: DOUBLE_TAP_SCALE }
  }

  function finishSwipe(duration: number) {
    const step = dragOffset.value < 0 ? 1 : -1
    const distance = Math.abs(dragOffset.value)
    const isFarOrFast = distance > innerWidth * MIN_SWIPE_WIDTH || distance / duration > MIN_FLICK_SPEED
    if (isFarOrFast && callbacks.hasNeighbourPicture(step)) callbacks.turnPage(step)
  }

  /**
   * Runs when the last finger is lifted. Fits a picture to the screen again if it was hardly enlarged, and moves a
   * larger one back if it has left the screen.
   */
  function keepPictureOnScreen({ clientWidth, clientHeight }: HTMLElement) {
    isTouched.value = false
    const { scale, tx, ty } = transform.value
    const [right, bottom] = [(clientWidth * (scale - 1)) / 2, (clientHeight * (scale - 1)) / 2]
    transform.value = scale < 1.05 ? UNZOOMED : { scale, tx: clamp(tx, -right, right), ty: clamp(ty, -bottom, bottom) }
  }

  const resetZoom = () => void (transform.value = UNZOOMED)

  onScopeDispose(() => clearTimeout(longPressTimer))

  return { transform, dragOffset, isTouched, startGesture, updateGesture, endGesture, resetZoom }
}
