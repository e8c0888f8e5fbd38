/**
 * Types that connect the two components of the video player. `VideoView` contains the video element. `DomVideoPlayer`
 * controls it, and is the component that pages use.
 */

export type ObjectFit = 'contain' | 'fill' | 'cover'

/** Tells `VideoView` how to play and show the video. */
export interface ViewportRecord {
  autoplay: boolean
  muted: boolean
  /** Shows the browser's own controls. */
  controls: boolean
  loop: boolean
  objectFit: ObjectFit
  poster: string
  playbackRate: number
  pseudoFullScreen: boolean
  /** Rotates the video by 90 degrees, so that a wide one fills a screen in portrait orientation. */
  turned: boolean
}

/** Functions of `VideoView` that control the video. They do nothing while there is no video. */
export interface VideoCommands {
  play(): void
  pause(): void
  /** Sets the speed for now. The next change of the `ViewportRecord` resets it to its `playbackRate`. */
  setPlaybackRate(rate: number): void
  /** Moves to a position in seconds. With `isDelay` it waits until the video can play. */
  toSeek(sec: number, isDelay?: boolean): void
  /** Opens the browser's own full screen. */
  fullScreen(options?: { autoRotate?: boolean }): void
}

/** Events of `VideoView`. `DomVideoPlayer` also emits all of them for its parent. */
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
