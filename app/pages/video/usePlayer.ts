import { nextTick, onScopeDispose, ref } from 'vue'
import { showToast } from '../../shell/overlays'

const ICON_MS = 3000

/**
 * Plays one of the videos on a page, and returns whether it is loading, is playing or has failed. Events of the other
 * videos are ignored.
 */
export function usePlayer() {
  const isLoading = ref(false)
  const hasError = ref(false)
  const isPlaying = ref(false)
  const showPlayIcon = ref(false)
  let videoContext: HTMLVideoElement | null = null

  let iconTimer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(iconTimer))

  /** Resets the displayed state, for example to hide an error message. The video itself continues. */
  function initVideo() {
    isLoading.value = hasError.value = isPlaying.value = showPlayIcon.value = false
  }

  function play() {
    clearTimeout(iconTimer)
    showPlayIcon.value = false
    const video = videoContext
    video?.play().catch(({ name }: DOMException) => {
      if (video !== videoContext) return
      // Some phones only play a video after a tap, so show the play button.
      if (name === 'NotAllowedError') showPlayIcon.value = true
      // The video had already failed before it was selected. Its `error` event was ignored at that time, so show the
      // error now.
      else if (name === 'NotSupportedError' && !hasError.value) eventHandlers.error(video)
    })
  }
  const pause = () => videoContext?.pause()

  function togglePlay() {
    if (!isPlaying.value) return play()
    pause()
    showPlayIcon.value = true
    iconTimer = setTimeout(() => (showPlayIcon.value = false), ICON_MS)
  }

  /** Selects the video with this element id and plays it. Pauses the previous one. */
  async function startVideo(id: string) {
    pause()
    videoContext = null
    isPlaying.value = showPlayIcon.value = false
    await nextTick()
    videoContext = document.getElementById(id) as HTMLVideoElement | null
    isLoading.value = !!videoContext && videoContext.readyState < HTMLMediaElement.HAVE_FUTURE_DATA
    hasError.value = false
    play()
  }

  const eventHandlers: Record<string, (video: HTMLVideoElement) => void> = {
    loadstart() {
      isLoading.value = true
      hasError.value = false
    },
    canplay: () => (isLoading.value = hasError.value = false),
    waiting: () => (isLoading.value = true),
    play() {
      isPlaying.value = true
      showPlayIcon.value = false
    },
    pause: () => (isPlaying.value = false),
    ended: () => (isPlaying.value = false),
    error() {
      hasError.value = true
      isLoading.value = isPlaying.value = false
      showToast({ title: '视频加载失败，请重试', duration: 3000 })
    },
  }
  function handleVideoEvent({ type, target }: Event) {
    if (target === videoContext) eventHandlers[type](videoContext!)
  }
  /** Event listeners for all videos of the page. */
  const videoEvents = Object.fromEntries(Object.keys(eventHandlers).map((name) => [name, handleVideoEvent]))

  return {
    isLoading,
    hasError,
    isPlaying,
    showPlayIcon,
    initVideo,
    startVideo,
    pause,
    togglePlay,
    videoEvents,
  }
}
