export const isApple = /iphone|ipad/i.test(navigator.userAgent)

/** Whether a video is loaded from a server instead of a file on the phone. */
export const isRemote = (src: string): boolean => /^https?:/i.test(src)

export const wait = (milliseconds: number) => new Promise<void>((resolve) => setTimeout(resolve, milliseconds))

/** Stops a video and frees its memory, because phones can only keep a few videos loaded. */
export function unloadVideo(video: HTMLVideoElement): void {
  video.pause()
  video.removeAttribute('src')
  video.load()
}
