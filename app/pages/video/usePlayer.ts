import { nextTick, onScopeDispose, ref } from 'vue'
import { showToast } from '../../shell/overlays'

const ICON_MS = 3000

/** Whether the video in front loads, plays or has failed. The pages beside it are quiet. */
export function usePlayer() {
  const isLoading = ref(false)
  const hasError = ref(false)
  const isPlaying = ref(false)
  const showPlayIcon = ref(false)
  let videoContext: HTMLVideoElement | null = null

  let iconTimer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(iconTimer))

  /** The video stays as it is: only what the page says of it starts anew. */
  function initVideo() {
    isLoading.value = hasError.value = isPlaying.value = showPlayIcon.value = false
  }

  function play() {
    clearTimeout(iconTimer)
    showPlayIcon.value = false
    const video = videoContext
    video?.play().catch(({ name }: DOMException) => {
      if (video !== videoContext) return
      // Some phones play nothing before the first tap.
      if (name === 'NotAllowedError') showPlayIcon.value = true
      // It failed while another video was in front.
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

  /** Brings the video with this element id to the front and plays it. */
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
  /** To be bound to every video of the page. */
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
