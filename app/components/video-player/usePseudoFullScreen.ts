import { computed, onScopeDispose, reactive, ref } from 'vue'
import { interceptBack } from '../../shell/page-stack'
import { lockOrientation, screenSize, setFullScreen } from '../../shell/system'
import { guarded } from './guarded'
import type { Playback } from './usePlayback'

const CONTROLS_STAY = 2000

/**
 * The player laid over the whole screen, with controls that hide themselves. A wide video turns the screen; where the
 * phone does not let it, the player is drawn turned.
 */
export function usePseudoFullScreen(playback: Playback) {
  const pseudoFullScreen = ref(false)
  /** The phone turned the screen when it was asked to. */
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
  function keepFullscreenControls(visible = true) {
    clearTimeout(controlsTimer)
    fullscreenControlsVisible.value = visible
  }
  function showFullscreenControlsTemporarily() {
    keepFullscreenControls()
    controlsTimer = setTimeout(() => (fullscreenControlsVisible.value = false), CONTROLS_STAY)
  }

  /** Locked, the player answers to nothing but two taps and the lock itself. */
  const isLocked = ref(false)
  const toggleLock = guarded(() => {
    isLocked.value = !isLocked.value
    showFullscreenControlsTemporarily()
  })

  const showMorePanel = ref(false)
  const toggleMorePanel = guarded(() => {
    showMorePanel.value = !showMorePanel.value
    if (showMorePanel.value) keepFullscreenControls()
    else showFullscreenControlsTemporarily()
  })

  async function turnScreen(landscape: boolean) {
    hasSysRotation.value = await lockOrientation(landscape ? 'landscape-primary' : 'portrait-primary')
  }

  let releaseBack: (() => void) | undefined
  function catchBack() {
    if (isLocked.value) showFullscreenControlsTemporarily()
    else togglePseudoFullScreen()
    return true
  }

  function togglePseudoFullScreen() {
    const on = (pseudoFullScreen.value = !pseudoFullScreen.value)
    isLocked.value = false
    showMorePanel.value = false
    releaseBack?.()
    releaseBack = on ? interceptBack(catchBack) : undefined
    void turnScreen(on && playback.isVideoLandscape)
    setFullScreen(on)
    if (on) showFullscreenControlsTemporarily()
    else keepFullscreenControls()
  }

  onScopeDispose(() => {
    if (pseudoFullScreen.value) togglePseudoFullScreen()
    clearTimeout(controlsTimer)
  })

  return reactive({
    pseudoFullScreen,
    turned,
    isLocked,
    fullscreenControlsVisible,
    showMorePanel,
    togglePseudoFullScreen,
    toggleLock,
    toggleMorePanel,
    keepFullscreenControls,
    showFullscreenControlsTemporarily,
    catchBack,
  })
}
export type PseudoFullScreen = ReturnType<typeof usePseudoFullScreen>
