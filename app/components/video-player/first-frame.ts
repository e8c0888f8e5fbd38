import { isRemote, release, wait } from './web-view'

/** The size of the picture where the video does not tell its own. */
const [WIDTH, HEIGHT] = [320, 180]

function draw(video: HTMLVideoElement): string {
  const canvas = document.createElement('canvas')
  canvas.width = video.videoWidth || WIDTH
  canvas.height = video.videoHeight || HEIGHT
  canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/jpeg', 0.8)
}

/** The first picture of a video as a data URL; empty where it cannot be had, as from a host that does not share. */
export async function captureFirstFrame(src: string, stop: AbortSignal): Promise<string> {
  const video = document.createElement('video')
  if (isRemote(src)) video.crossOrigin = 'anonymous'
  video.muted = true
  video.playsInline = true
  video.preload = 'auto'
  try {
    await new Promise((loaded, failed) => {
      video.onloadedmetadata = loaded
      video.onerror = failed
      stop.onabort = failed
      video.src = src
    })
    await video.play()
    await wait(100)
    return draw(video)
  } catch {
    return ''
  } finally {
    release(video)
  }
}
