/** The phone's own media controls: they show the position of the video that was loaded last, and move it. */

const session = navigator.mediaSession as MediaSession | undefined
const DEFAULT_STEP = 15
let owner: HTMLVideoElement | null = null

/** A web view may know the session but not each of its parts. */
function attempt(step: () => void): void {
  try {
    step()
  } catch {
    // The video plays without.
  }
}

function answer(action: MediaSessionAction, handler: MediaSessionActionHandler | null): void {
  attempt(() => session?.setActionHandler(action, handler))
}

export function takeMediaSession(video: HTMLVideoElement): void {
  owner = video
  answer('seekbackward', ({ seekOffset }) => {
    video.currentTime = Math.max(0, video.currentTime - (seekOffset || DEFAULT_STEP))
  })
  answer('seekforward', ({ seekOffset }) => {
    video.currentTime = Math.min(video.duration, video.currentTime + (seekOffset || DEFAULT_STEP))
  })
  answer('seekto', ({ seekTime = 0, fastSeek }) => {
    if (fastSeek && 'fastSeek' in video) video.fastSeek(seekTime)
    else video.currentTime = seekTime
  })
}

export function updateMediaSessionState(video: HTMLVideoElement): void {
  if (video !== owner || Number.isNaN(video.duration)) return
  const { duration, playbackRate, currentTime: position } = video
  attempt(() => session?.setPositionState({ duration, playbackRate, position }))
}

export function leaveMediaSession(video: HTMLVideoElement): void {
  if (video !== owner) return
  owner = null
  for (const action of ['seekbackward', 'seekforward', 'seekto'] as const) answer(action, null)
  attempt(() => session?.setPositionState())
}
