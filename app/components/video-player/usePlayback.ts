import { computed, onScopeDispose, reactive, ref, type ShallowRef } from 'vue'
import { ignoreDoubleTaps } from './ignore-double-taps'
import type { ObjectFit, VideoCommands, VideoEventArguments } from './protocol'

const PLAY_FLASH_MS = 700

/** Returns the state of a video, the speed and fit that the user has chosen, and functions that control the video. */
export function usePlayback(view: Readonly<ShallowRef<VideoCommands | null>>) {
  const playing = ref(false)
  /** Seconds, or 0 while it is unknown. */
  const duration = ref(0)
  const currentTime = ref(0)
  const isVideoLandscape = ref(true)
  const progressPercent = computed(() =>
    duration.value ? Math.min(100, Math.max(0, (currentTime.value / duration.value) * 100)) : 0,
  )

  /** The chosen speed. During a long press the video plays faster. */
  const internalPlaybackRate = ref(1)
  const internalObjectFit = ref<ObjectFit>('contain')

  const play = () => view.value?.play()
  const pause = () => view.value?.pause()
  const toSeek = (sec: number, isDelay?: boolean) => view.value?.toSeek(sec, isDelay)
  const setPlaybackRate = (rate: number) => view.value?.setPlaybackRate(rate)
  const restoreChosenPlaybackRate = () => setPlaybackRate(internalPlaybackRate.value)
  const choosePlaybackRate = (rate: number) => void (internalPlaybackRate.value = rate)
  const chooseObjectFit = (fit: ObjectFit) => void (internalObjectFit.value = fit)

  /** True for a moment after each change between play and pause, to show the new state on the video. */
  const showPlayFlash = ref(false)
  let flashTimer: ReturnType<typeof setTimeout> | undefined
  const togglePlay = ignoreDoubleTaps(() => {
    if (playing.value) pause()
    else play()
    showPlayFlash.value = true
    clearTimeout(flashTimer)
    flashTimer = setTimeout(() => (showPlayFlash.value = false), PLAY_FLASH_MS)
  })
  onScopeDispose(() => clearTimeout(flashTimer))

  function updatePlaybackState(...[name, data]: VideoEventArguments) {
    if (name === 'play') playing.value = true
    else if (name === 'pause' || name === 'ended' || name === 'error') playing.value = false
    else if (name === 'durationchange') duration.value = data
    else if (name === 'timeupdate') currentTime.value = data
    if (name === 'ended') restoreChosenPlaybackRate()
  }

  return reactive({
    playing,
    duration,
    currentTime,
    isVideoLandscape,
    progressPercent,
    internalPlaybackRate,
    internalObjectFit,
    showPlayFlash,
    play,
    pause,
    togglePlay,
    toSeek,
    setPlaybackRate,
    restoreChosenPlaybackRate,
    choosePlaybackRate,
    chooseObjectFit,
    updatePlaybackState,
  })
}
export type Playback = ReturnType<typeof usePlayback>
