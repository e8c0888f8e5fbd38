export const isApple = /iphone|ipad/i.test(navigator.userAgent)

/** An address on another machine, not one of the phone's own files. */
export const isRemote = (src: string): boolean => /^https?:/i.test(src)

export const wait = (milliseconds: number) => new Promise<void>((done) => setTimeout(done, milliseconds))

/** Stops the video and frees its memory; a phone has room for a few only. */
export function release(video: HTMLVideoElement): void {
  video.pause()
  video.removeAttribute('src')
  video.load()
}
