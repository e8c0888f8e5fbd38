import { isRemote, unloadVideo, wait } from './web-view'

/** Size of the picture in px if the video doesn't report its own size. */
const [DEFAULT_WIDTH, DEFAULT_HEIGHT] = [320, 180]

function drawToDataUrl(video: HTMLVideoElement): string {
  const canvas = document.createElement('canvas')
  canvas.width = video.videoWidth || DEFAULT_WIDTH
  canvas.height = video.videoHeight || DEFAULT_HEIGHT
  canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/jpeg', 0.8)
}

/**
 * Returns the first frame of a video as a data URL, or "" if that fails, for example because the server of the video
 * doesn't allow other sites to read it.
 */
export async function captureFirstFrame(src: string, signal: AbortSignal): Promise<string> {
  const video = document.createElement('video')
  if (isRemote(src)) video.crossOrigin = 'anonymous'
  video.muted = true
  video.playsInline = true
  video.preload = 'auto'
  try {
    await new Promise((resolve, reject) => {
      video.onloadedmetadata = resolve
      video.onerror = reject
      signal.onabort = reject
      video.src = src
    })
    await video.play()
    await wait(100)
    return drawToDataUrl(video)
  } catch {
    return ''
  } finally {
    unloadVideo(video)
  }
}
