import { readFile } from './files'
import { ChooserFailure, decodePicture } from './media'
import { simulatedPhone } from './simulated-phone'

/** Photos and camera pictures are reduced to this size before the search for a code. Longer side in px. */
const MAX_PHOTO_SIDE = 1600
const MAX_CAMERA_SIDE = 640
/** Milliseconds between two camera pictures. Shorter intervals would heat up the phone. */
const SCAN_INTERVAL_MS = 120
/** Milliseconds for reading one picture. The first one takes longer, because the library must be downloaded. */
const READ_TIMEOUT_MS = 30_000

/**
 * Creates a reader for QR codes and bar codes. It works in a worker, so that the page does not freeze. Its library is
 * downloaded when the first picture is read.
 */
function createCodeReader() {
  const worker = new Worker(new URL('./code-worker.ts', import.meta.url), { type: 'module' })
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  let timer: ReturnType<typeof setTimeout> | undefined
  return {
    /**
     * Returns the text of the code in a picture, or an empty text if there is none. Wait for the result before the next
     * call.
     */
    readCode: (picture: CanvasImageSource, width: number, height: number, maxSide: number) =>
      new Promise<string>((resolve, reject) => {
        const rejectPicture = () => reject(new ChooserFailure('scanCode:fail no reader'))
        timer = setTimeout(rejectPicture, READ_TIMEOUT_MS)
        worker.onerror = rejectPicture
        worker.onmessage = ({ data }: MessageEvent<string | null>) => {
          clearTimeout(timer)
          if (data === null) rejectPicture()
          else resolve(data)
        }
        const scale = Math.min(1, maxSide / Math.max(width, height))
        canvas.width = Math.max(1, Math.round(width * scale))
        canvas.height = Math.max(1, Math.round(height * scale))
        context.drawImage(picture, 0, 0, canvas.width, canvas.height)
        const pixels = context.getImageData(0, 0, canvas.width, canvas.height)
        worker.postMessage(pixels, [pixels.data.buffer])
      }),
    /** Stops the reader. A call of `readCode()` that is still running never settles. */
    stopWorker() {
      clearTimeout(timer)
      worker.terminate()
    },
  }
}

/**
 * Returns the text of the code in a picture on this phone, or an empty text if there is none. Rejects if the picture
 * cannot be opened.
 */
export async function readCodeFromPicture(path: string): Promise<string> {
  const picture = await decodePicture(await readFile(path))
  const reader = createCodeReader()
  try {
    return await reader.readCode(picture, picture.width, picture.height, MAX_PHOTO_SIDE)
  } finally {
    reader.stopWorker()
    picture.close()
  }
}

export interface Scanner {
  /**
   * Resolves to the text of the next code that the camera sees. Rejects with "no reader" if the library cannot be
   * loaded.
   */
  readNextCode(): Promise<string>
  /** Turns the phone's light on or off. Resolves to false if the phone does not allow that. */
  setTorch(on: boolean): Promise<boolean>
  /** Stops the camera. */
  stopCamera(): void
}

/**
 * Starts the camera, shows its picture in `video` and searches it for codes. Rejects with "auth" in the message if the
 * user does not allow the camera, and with "https" if the browser only allows it with https.
 */
export async function startScanner(video: HTMLVideoElement): Promise<Scanner> {
  if (simulatedPhone.permissions.camera === false) throw new ChooserFailure('scanCode:fail auth denied')
  if (!navigator.mediaDevices) throw new ChooserFailure('scanCode:fail needs https')
  const constraints = { facingMode: 'environment', width: { ideal: 1280 }, height: { ideal: 720 } }
  const stream = await navigator.mediaDevices.getUserMedia({ video: constraints }).catch((error: DOMException) => {
    throw new ChooserFailure(`scanCode:fail ${error.name === 'NotAllowedError' ? 'auth denied' : error.name}`)
  })
  const [track] = stream.getVideoTracks()
  video.srcObject = stream
  void video.play().catch(() => {})
  const reader = createCodeReader()
  let hasEnded = false

  return {
    async readNextCode() {
      for (;;) {
        await new Promise((resolve) => setTimeout(resolve, SCAN_INTERVAL_MS))
        if (hasEnded) return new Promise(() => {})
        const { videoWidth, videoHeight } = video
        const text = videoWidth ? await reader.readCode(video, videoWidth, videoHeight, MAX_CAMERA_SIDE) : ''
        if (text) return text
      }
    },
    async setTorch(isOn) {
      // TypeScript's types don't know `torch` yet.
      const { torch } = (track!.getCapabilities?.() ?? {}) as { torch?: boolean }
      if (!torch) return false
      const light = { advanced: [{ torch: isOn } as MediaTrackConstraintSet] }
      return track!.applyConstraints(light).then(
        () => true,
        () => false,
      )
    },
    stopCamera() {
      hasEnded = true
      reader.stopWorker()
      // The phone shows that the camera is in use until all tracks are stopped.
      for (const runningTrack of stream.getTracks()) runningTrack.stop()
      if (video.srcObject === stream) video.srcObject = null
    },
  }
}
