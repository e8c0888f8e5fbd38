/**
 * What the two halves of the player say to each other. `DomVideoPlayer` decides and talks to the host, `VideoView`
 * owns the video element.
 */

export type ObjectFit = 'contain' | 'fill' | 'cover'

/** Down: how the video is to be played and drawn. */
export interface ViewportRecord {
  autoplay: boolean
  muted: boolean
  /** The web view's own controls. */
  controls: boolean
  loop: boolean
  objectFit: ObjectFit
  poster: string
  playbackRate: number
  pseudoFullScreen: boolean
  /** Drawn a quarter turn round: a wide video on an upright screen. */
  turned: boolean
}

/** Down: what the video is told to do. Without a video nothing happens. */
export interface VideoCommands {
  play(): void
  pause(): void
  /** Until the viewport record brings another rate. */
  setPlaybackRate(rate: number): void
  /** `isDelay` waits until the video can play. */
  toSeek(sec: number, isDelay?: boolean): void
  /** The web view's own full screen. */
  fullScreen(options?: { autoRotate?: boolean }): void
}

/** Up: what the video did. The host hears all of it too. */
export interface VideoEvents {
  play: []
  pause: []
  ended: []
  canplay: []
  error: []
  loadedmetadata: []
  durationchange: [seconds: number]
  timeupdate: [seconds: number]
  ratechange: [rate: number]
  fullscreenchange: [on: boolean]
}
export type VideoEventArguments = {
  [Name in keyof VideoEvents]: [name: Name, ...data: VideoEvents[Name]]
}[keyof VideoEvents]
