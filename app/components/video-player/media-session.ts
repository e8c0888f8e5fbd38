/** The media controls of the phone. They show the position of the video that was loaded last, and can change it. */

const session = navigator.mediaSession as MediaSession | undefined
const DEFAULT_STEP_SECONDS = 15
let activeVideo: HTMLVideoElement | null = null

/** Runs `change` and ignores errors, because some browsers support only a part of the media session. */
function changeSessionIfSupported(change: () => void): void {
  try {
    change()
  } catch {
    // Ignores the error, because the video also plays without media controls.
  }
}

function setActionHandler(action: MediaSessionAction, handler: MediaSessionActionHandler | null): void {
  changeSessionIfSupported(() => session?.setActionHandler(action, handler))
}

export function connectMediaSession(video: HTMLVideoElement): void {
  activeVideo = video
  setActionHandler('seekbackward', ({ seekOffset }) => {
    video.currentTime = Math.max(0, video.currentTime - (seekOffset || DEFAULT_STEP_SECONDS))
  })
  setActionHandler('seekforward', ({ seekOffset }) => {
    video.currentTime = Math.min(video.duration, video.currentTime + (seekOffset || DEFAULT_STEP_SECONDS))
  })
  setActionHandler('seekto', ({ seekTime = 0, fastSeek }) => {
    if (fastSeek && 'fastSeek' in video) video.fastSeek(seekTime)
    else video.currentTime = seekTime
  })
}

export function updateMediaSessionState(video: HTMLVideoElement): void {
  if (video !== activeVideo || Number.isNaN(video.duration)) return
  const { duration, playbackRate, currentTime: position } = video
  changeSessionIfSupported(() => session?.setPositionState({ duration, playbackRate, position }))
}

export function disconnectMediaSession(video: HTMLVideoElement): void {
  if (video !== activeVideo) return
  activeVideo = null
  for (const action of ['seekbackward', 'seekforward', 'seekto'] as const) setActionHandler(action, null)
  changeSessionIfSupported(() => session?.setPositionState())
}
