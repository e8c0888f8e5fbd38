import { nextTick, onScopeDispose, reactive, toRefs } from 'vue'
import { showToast } from '../../shell/overlays'

const ICON_MS = 3000

const INITIAL_STATE = { isLoading: false, hasError: false, isPlaying: false, showPlayIcon: false }
/** Name of an event of a `<video>` element → how it changes the displayed state. */
const STATE_CHANGES: Record<string, Partial<typeof INITIAL_STATE>> = {
  loadstart: { isLoading: true, hasError: false },
  canplay: { isLoading: false, hasError: false },
  waiting: { isLoading: true },
  play: { isPlaying: true, showPlayIcon: false },
  pause: { isPlaying: false },
  ended: { isPlaying: false },
  error: { hasError: true, isLoading: false, isPlaying: false },
}

/**
 * Plays one of the videos on a page, and returns whether it is loading, is playing or has failed. Events of the other
 * videos are ignored.
 */
export function usePlayer() {
  const state = reactive({ ...INITIAL_STATE })
  let videoContext: HTMLVideoElement | null = null

  let iconTimer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(iconTimer))

  /** Resets the displayed state, for example to hide an error message. The video itself continues. */
  const initVideo = () => void Object.assign(state, INITIAL_STATE)

  function playVideo() {
    clearTimeout(iconTimer)
    state.showPlayIcon = false
    const video = videoContext
    video?.play().catch(({ name }: DOMException) => {
      if (video !== videoContext) return
      // Some phones only play a video after a tap, so show the play button.
      if (name === 'NotAllowedError') state.showPlayIcon = true
      // The video had already failed before it was selected. Its `error` event was ignored at that time, so show the
      // error now.
      else if (name === 'NotSupportedError' && !state.hasError) updateStateAfterEvent('error')
    })
  }
  const pauseVideo = () => videoContext?.pause()

  function togglePlay() {
    if (!state.isPlaying) return playVideo()
    pauseVideo()
    state.showPlayIcon = true
    iconTimer = setTimeout(() => (state.showPlayIcon = false), ICON_MS)
  }

  /** Selects the video with this element id and plays it. Pauses the previous one. */
  async function startVideo(elementId: string) {
    pauseVideo()
    videoContext = null
    state.isPlaying = state.showPlayIcon = false
    await nextTick()
    videoContext = document.getElementById(elementId) as HTMLVideoElement | null
    state.isLoading = !!videoContext && videoContext.readyState < HTMLMediaElement.HAVE_FUTURE_DATA
    state.hasError = false
    playVideo()
  }

  function updateStateAfterEvent(eventName: string) {
    Object.assign(state, STATE_CHANGES[eventName])
    if (eventName === 'error') showToast({ title: '视频加载失败，请重试', duration: 3000 })
  }
  function handleVideoEvent({ type, target }: Event) {
    if (target === videoContext) updateStateAfterEvent(type)
  }
  /** Event listeners for all videos of the page. */
  const videoEvents = Object.fromEntries(Object.keys(STATE_CHANGES).map((name) => [name, handleVideoEvent]))

  return { ...toRefs(state), initVideo, startVideo, pauseVideo, togglePlay, videoEvents }
}
