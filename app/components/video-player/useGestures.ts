import { computed, onScopeDispose, ref } from 'vue'
import { screenSize } from '../../shell/system'
import type { Playback } from './usePlayback'
import type { PseudoFullScreen } from './usePseudoFullScreen'

const DOUBLE_TAP = 300
const LONG_PRESS = 650
const FAST_RATE = 2
const HINT_STAYS = 220
const CLICK_AFTER_TOUCH = 500
/** Milliseconds between two moves that count. */
const MOVE_PAUSE = 30
/** A shorter swipe, in seconds of video, was none. */
const SHORTEST_SEEK = 0.2

/** Seconds that a swipe of `along` px on a video `span` px long moves the video. */
export function swipeDistance(along: number, span: number, duration: number, full: boolean): number {
  const range = full ? (duration ? Math.min(260, duration) : 130) : duration ? Math.min(180, 0.8 * duration) : 90
  const fraction = (along / span) * (full ? 1.85 : 1.35)
  return range * Math.min(1, Math.max(-1, fraction))
}

/** Touches on the video: tap, double tap, a long press for double speed, a swipe along the video to seek. */
export function useGestures(playback: Playback, screen: PseudoFullScreen) {
  // ---- Taps -------------------------------------------------------------------------------------------------------

  let singleTapTimer: ReturnType<typeof setTimeout> | undefined

  function singleTap() {
    singleTapTimer = undefined
    if (!screen.pseudoFullScreen) playback.togglePlay()
    else if (screen.isLocked || !screen.fullscreenControlsVisible) screen.showFullscreenControlsTemporarily()
    else screen.keepFullscreenControls(false)
  }

  function processTap() {
    if (screen.showMorePanel) {
      screen.toggleMorePanel()
    } else if (singleTapTimer) {
      clearTimeout(singleTapTimer)
      singleTapTimer = undefined
      playback.togglePlay()
      if (screen.pseudoFullScreen && !screen.isLocked) screen.showFullscreenControlsTemporarily()
    } else {
      singleTapTimer = setTimeout(singleTap, DOUBLE_TAP)
    }
  }

  // ---- Long press and swipe ---------------------------------------------------------------------------------------

  const gestureMode = ref<'' | 'seek' | 'speed'>('')
  /** Seconds from here to where the swipe leads. */
  const swipeSecOffset = ref(0)
  const gestureHintText = computed(() =>
    gestureMode.value === 'speed'
      ? '2.0x 倍速播放'
      : `${swipeSecOffset.value >= 0 ? '+' : ''}${swipeSecOffset.value.toFixed(1)}s`,
  )

  let start: { x: number; y: number } | null = null
  let touchMoved = false
  let lastMove = 0
  let lastTouch = -Infinity
  let longPressTimer: ReturnType<typeof setTimeout> | undefined
  let hintTimer: ReturnType<typeof setTimeout> | undefined

  function resetGesture() {
    clearTimeout(longPressTimer)
    clearTimeout(hintTimer)
    start = null
    gestureMode.value = ''
    swipeSecOffset.value = 0
  }

  function speedUp() {
    if (!playback.playing && playback.progressPercent >= 100) return
    gestureMode.value = 'speed'
    playback.setPlaybackRate(FAST_RATE)
  }

  const ignoresTouches = () => screen.pseudoFullScreen && screen.isLocked

  function touchStart({ touches }: TouchEvent) {
    if (ignoresTouches()) return
    resetGesture()
    touchMoved = false
    start = { x: touches[0].clientX, y: touches[0].clientY }
    longPressTimer = setTimeout(speedUp, LONG_PRESS)
  }

  function touchMove({ touches }: TouchEvent) {
    const now = performance.now()
    if (!start || ignoresTouches() || now - lastMove < MOVE_PAUSE) return
    lastMove = now
    const dx = touches[0].clientX - start.x
    const dy = touches[0].clientY - start.y
    const [along, across] = screen.turned ? [dy, -dx] : [dx, dy]
    if (Math.abs(along) < 4 && Math.abs(across) < 4) return
    touchMoved = true
    if (gestureMode.value === 'speed' || Math.abs(along) <= Math.abs(across) || Math.abs(along) <= 6) return
    clearTimeout(longPressTimer)
    gestureMode.value = 'seek'
    const { width, height } = screenSize.value
    const span = screen.turned ? height : width
    swipeSecOffset.value = swipeDistance(along, span, playback.duration, screen.pseudoFullScreen)
  }

  function seekToSwipe() {
    if (Math.abs(swipeSecOffset.value) <= SHORTEST_SEEK) return
    const target = Math.max(0, playback.currentTime + swipeSecOffset.value)
    playback.toSeek(playback.duration ? Math.min(playback.duration, target) : target)
  }

  function touchEnd() {
    lastTouch = performance.now()
    if (ignoresTouches()) return processTap()
    // The video ended under the finger.
    if (!start) return
    clearTimeout(longPressTimer)
    if (gestureMode.value === 'speed') playback.restoreRate()
    if (gestureMode.value === 'seek') seekToSwipe()
    if (gestureMode.value) hintTimer = setTimeout(resetGesture, HINT_STAYS)
    else if (!touchMoved) processTap()
  }

  function touchCancel() {
    if (gestureMode.value === 'speed') playback.restoreRate()
    resetGesture()
  }

  /** A mouse has no other gesture. Some web views send a click after each touch as well. */
  function handleOverlayClick() {
    if (performance.now() - lastTouch >= CLICK_AFTER_TOUCH) processTap()
  }

  onScopeDispose(() => {
    resetGesture()
    clearTimeout(singleTapTimer)
  })

  return {
    gestureMode,
    swipeSecOffset,
    gestureHintText,
    resetGesture,
    handleOverlayClick,
    touchStart,
    touchMove,
    touchEnd,
    touchCancel,
  }
}
