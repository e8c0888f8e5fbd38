import { computed, onScopeDispose, reactive, ref, type ShallowRef } from 'vue'
import { guarded } from './guarded'
import type { ObjectFit, VideoCommands, VideoEventArguments } from './protocol'

const PLAY_FLASH = 700

/** What the video does, what the user chose for it, and the commands that change both. */
export function usePlayback(view: Readonly<ShallowRef<VideoCommands | null>>) {
  const playing = ref(false)
  /** Seconds; 0 while unknown. */
  const duration = ref(0)
  const currentTime = ref(0)
  const isVideoLandscape = ref(true)
  const progressPercent = computed(() =>
    duration.value ? Math.min(100, Math.max(0, (currentTime.value / duration.value) * 100)) : 0,
  )

  /** The chosen speed. While a finger rests on the video it plays faster than this. */
  const internalPlaybackRate = ref(1)
  const internalObjectFit = ref<ObjectFit>('contain')

  const play = () => view.value?.play()
  const pause = () => view.value?.pause()
  const toSeek = (sec: number, isDelay?: boolean) => view.value?.toSeek(sec, isDelay)
  const setPlaybackRate = (rate: number) => view.value?.setPlaybackRate(rate)
  const restoreRate = () => setPlaybackRate(internalPlaybackRate.value)
  const chooseRate = (rate: number) => void (internalPlaybackRate.value = rate)
  const chooseFit = (fit: ObjectFit) => void (internalObjectFit.value = fit)

  /** For a moment after each toggle the screen shows what it did. */
  const showPlayFlash = ref(false)
  let flashTimer: ReturnType<typeof setTimeout> | undefined
  const togglePlay = guarded(() => {
    if (playing.value) pause()
    else play()
    showPlayFlash.value = true
    clearTimeout(flashTimer)
    flashTimer = setTimeout(() => (showPlayFlash.value = false), PLAY_FLASH)
  })
  onScopeDispose(() => clearTimeout(flashTimer))

  function hear(...[name, data]: VideoEventArguments) {
    if (name === 'play') playing.value = true
    else if (name === 'pause' || name === 'ended' || name === 'error') playing.value = false
    else if (name === 'durationchange') duration.value = data
    else if (name === 'timeupdate') currentTime.value = data
    if (name === 'ended') restoreRate()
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
    restoreRate,
    chooseRate,
    chooseFit,
    hear,
  })
}
export type Playback = ReturnType<typeof usePlayback>
