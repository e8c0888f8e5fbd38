import { computed, onScopeDispose, reactive, ref } from 'vue'
import { interceptBack } from '../../shell/page-stack'
import { lockOrientation, screenSize, setFullScreen } from '../../shell/system'
import { ignoreDoubleTaps } from './ignore-double-taps'
import type { Playback } from './usePlayback'

const CONTROLS_HIDE_DELAY_MS = 2000

/**
 * Lets the player fill the screen without the browser's own full screen, with controls that hide after a while. For a
 * wide video, the screen changes to landscape orientation. If the phone doesn't allow this, the player itself is
 * rotated.
 */
export function usePseudoFullScreen(playback: Playback) {
  const pseudoFullScreen = ref(false)
  /** True if the phone has allowed the player to set the orientation of the screen. */
  const hasSysRotation = ref(false)
  const turned = computed(
    () =>
      pseudoFullScreen.value &&
      playback.isVideoLandscape &&
      !hasSysRotation.value &&
      screenSize.value.width <= screenSize.value.height,
  )

  const fullscreenControlsVisible = ref(true)
  let controlsTimer: ReturnType<typeof setTimeout> | undefined
  function setFullscreenControlsVisible(isVisible = true) {
    clearTimeout(controlsTimer)
    fullscreenControlsVisible.value = isVisible
  }
  function showFullscreenControlsTemporarily() {
    setFullscreenControlsVisible()
    controlsTimer = setTimeout(() => (fullscreenControlsVisible.value = false), CONTROLS_HIDE_DELAY_MS)
  }

  /** While this is true, swipes, long presses and the back button do nothing, and most controls are hidden. */
  const isLocked = ref(false)
  const toggleLock = ignoreDoubleTaps(() => {
    isLocked.value = !isLocked.value
    showFullscreenControlsTemporarily()
  })

  const showMorePanel = ref(false)
  const toggleMorePanel = ignoreDoubleTaps(() => {
    showMorePanel.value = !showMorePanel.value
    if (showMorePanel.value) setFullscreenControlsVisible()
    else showFullscreenControlsTemporarily()
  })

  async function lockScreenOrientation(isLandscape: boolean) {
    hasSysRotation.value = await lockOrientation(isLandscape ? 'landscape-primary' : 'portrait-primary')
  }

  let removeBackHandler: (() => void) | undefined
  /**
   * Leaves the full screen, or only shows the controls while the screen is locked. Returns true, so that the back
   * button doesn't close the page.
   */
  function leaveFullScreenUnlessLocked() {
    if (isLocked.value) showFullscreenControlsTemporarily()
    else togglePseudoFullScreen()
    return true
  }

  function togglePseudoFullScreen() {
    const isOn = (pseudoFullScreen.value = !pseudoFullScreen.value)
    isLocked.value = false
    showMorePanel.value = false
    removeBackHandler?.()
    removeBackHandler = isOn ? interceptBack(leaveFullScreenUnlessLocked) : undefined
    void lockScreenOrientation(isOn && playback.isVideoLandscape)
    setFullScreen(isOn)
    if (isOn) showFullscreenControlsTemporarily()
    else setFullscreenControlsVisible()
  }

  onScopeDispose(() => pseudoFullScreen.value && togglePseudoFullScreen())
  onScopeDispose(() => clearTimeout(controlsTimer))

  return reactive({
    pseudoFullScreen,
    turned,
    isLocked,
    fullscreenControlsVisible,
    showMorePanel,
    togglePseudoFullScreen,
    toggleLock,
    toggleMorePanel,
    setFullscreenControlsVisible,
    showFullscreenControlsTemporarily,
    leaveFullScreenUnlessLocked,
  })
}
export type PseudoFullScreen = ReturnType<typeof usePseudoFullScreen>
