import { computed, onScopeDispose, ref } from 'vue'
import { screenSize } from '../../shell/system'
import type { Playback } from './usePlayback'
import type { PseudoFullScreen } from './usePseudoFullScreen'

const DOUBLE_TAP_MS = 300
const LONG_PRESS_MS = 650
const FAST_RATE = 2
const HINT_DURATION_MS = 220
const CLICK_AFTER_TOUCH_MS = 500
/** Minimum time between two moves of the finger that are handled. */
const MOVE_INTERVAL_MS = 30
/** A swipe that would move the video by less than this is ignored. */
const MIN_SEEK_SECONDS = 0.2

/**
 * Returns by how many seconds a swipe moves the video. `screenPixels` is the size of the screen in the direction of the
 * swipe.
 */
export function getSeekSeconds(
  swipePixels: number,
  screenPixels: number,
  duration: number,
  isFullScreen: boolean,
): number {
  const range = isFullScreen
    ? duration
      ? Math.min(260, duration)
      : 130
    : duration
      ? Math.min(180, 0.8 * duration)
      : 90
  const fraction = (swipePixels / screenPixels) * (isFullScreen ? 1.85 : 1.35)
  return range * Math.min(1, Math.max(-1, fraction))
}

/**
 * Handles touches on the video. Taps control the playback, a long press doubles the speed, and a horizontal swipe moves
 * to another position.
 */
export function useGestures(playback: Playback, screen: PseudoFullScreen) {
  // ---- Taps -------------------------------------------------------------------------------------------------------

  let singleTapTimer: ReturnType<typeof setTimeout> | undefined

  function togglePlaybackOrControls() {
    singleTapTimer = undefined
    if (!screen.pseudoFullScreen) playback.togglePlay()
    else if (screen.isLocked || !screen.fullscreenControlsVisible) screen.showFullscreenControlsTemporarily()
    else screen.setFullscreenControlsVisible(false)
  }

  /**
   * Closes the panel with more options if it is open. Otherwise a double tap plays or pauses the video, and a single tap
   * takes effect after a delay, because a second one may follow.
   */
  function processTap() {
    if (screen.showMorePanel) {
      screen.toggleMorePanel()
    } else if (singleTapTimer) {
      clearTimeout(singleTapTimer)
      singleTapTimer = undefined
      playback.togglePlay()
      if (screen.pseudoFullScreen && !screen.isLocked) screen.showFullscreenControlsTemporarily()
    } else {
      singleTapTimer = setTimeout(togglePlaybackOrControls, DOUBLE_TAP_MS)
    }
  }

  // ---- Long press and swipe ---------------------------------------------------------------------------------------

  const gestureMode = ref<'' | 'seek' | 'speed'>('')
  /** By how many seconds the current swipe will move the video. */
  const swipeSecOffset = ref(0)
  const gestureHintText = computed(() =>
    gestureMode.value === 'speed'
      ? '2.0x 倍速播放'
      : `${swipeSecOffset.value >= 0 ? '+' : ''}${swipeSecOffset.value.toFixed(1)}s`,
  )

  let touchOrigin: { x: number; y: number } | null = null
  let touchMoved = false
  let lastMoveTime = 0
  let lastTouchTime = -Infinity
  let longPressTimer: ReturnType<typeof setTimeout> | undefined
  let hintTimer: ReturnType<typeof setTimeout> | undefined

  function resetGesture() {
    clearTimeout(longPressTimer)
    clearTimeout(hintTimer)
    touchOrigin = null
    gestureMode.value = ''
    swipeSecOffset.value = 0
  }

  function startFastPlayback() {
    if (!playback.playing && playback.progressPercent >= 100) return
    gestureMode.value = 'speed'
    playback.setPlaybackRate(FAST_RATE)
  }

  const areTouchesIgnored = () => screen.pseudoFullScreen && screen.isLocked

  function handleTouchStart({ touches }: TouchEvent) {
    if (areTouchesIgnored()) return
    resetGesture()
    touchMoved = false
    touchOrigin = { x: touches[0].clientX, y: touches[0].clientY }
    longPressTimer = setTimeout(startFastPlayback, LONG_PRESS_MS)
  }

  function handleTouchMove({ touches }: TouchEvent) {
    const now = performance.now()
    if (!touchOrigin || areTouchesIgnored() || now - lastMoveTime < MOVE_INTERVAL_MS) return
    lastMoveTime = now
    const dx = touches[0].clientX - touchOrigin.x
    const dy = touches[0].clientY - touchOrigin.y
    const [along, across] = screen.turned ? [dy, -dx] : [dx, dy]
    if (Math.abs(along) < 4 && Math.abs(across) < 4) return
    touchMoved = true
    if (gestureMode.value === 'speed' || Math.abs(along) <= Math.abs(across) || Math.abs(along) <= 6) return
    clearTimeout(longPressTimer)
    gestureMode.value = 'seek'
    const { width, height } = screenSize.value
    const span = screen.turned ? height : width
    swipeSecOffset.value = getSeekSeconds(along, span, playback.duration, screen.pseudoFullScreen)
  }

  function seekBySwipe() {
    if (Math.abs(swipeSecOffset.value) <= MIN_SEEK_SECONDS) return
    const target = Math.max(0, playback.currentTime + swipeSecOffset.value)
    playback.toSeek(playback.duration ? Math.min(playback.duration, target) : target)
  }

  function handleTouchEnd() {
    lastTouchTime = performance.now()
    if (areTouchesIgnored()) return processTap()
    // The video has ended during the touch, which has reset the gesture.
    if (!touchOrigin) return
    clearTimeout(longPressTimer)
    if (gestureMode.value === 'speed') playback.restoreChosenPlaybackRate()
    if (gestureMode.value === 'seek') seekBySwipe()
    if (gestureMode.value) hintTimer = setTimeout(resetGesture, HINT_DURATION_MS)
    else if (!touchMoved) processTap()
  }

  function handleTouchCancel() {
    if (gestureMode.value === 'speed') playback.restoreChosenPlaybackRate()
    resetGesture()
  }

  /** Handles mouse clicks like taps. Ignores clicks that some browsers send after each touch. */
  function handleOverlayClick() {
    if (performance.now() - lastTouchTime >= CLICK_AFTER_TOUCH_MS) processTap()
  }

  onScopeDispose(resetGesture)
  onScopeDispose(() => clearTimeout(singleTapTimer))

  return {
    gestureMode,
    swipeSecOffset,
    gestureHintText,
    resetGesture,
    handleOverlayClick,
    handleTouchStart,
    handleTouchMove,
    handleTouchEnd,
    handleTouchCancel,
  }
}
