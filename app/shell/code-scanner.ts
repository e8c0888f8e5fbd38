import { readFile } from './files'
import { ChooserFailure, openPicture } from './media'
import { simulatedPhone } from './simulated-phone'

/** Longest side in px of what is searched for a code: of a photo, and of what the camera sees. */
const PHOTO = 1600
const GLANCE = 640
/** Milliseconds between two looks: the phone stays cool, and a code is still read as soon as it is in view. */
const PAUSE = 120
/** Milliseconds for a look: the first one waits for the library to come. */
const PATIENCE = 30_000

/** Reads QR codes and bar codes, away from the page, which stays fluent. What it needs comes when the first one is read. */
function createReader() {
  const worker = new Worker(new URL('./code-worker.ts', import.meta.url), { type: 'module' })
  const canvas = document.createElement('canvas')
  const c = canvas.getContext('2d', { willReadFrequently: true })!
  return {
    /** The text of the code in the picture, "" when there is none. One at a time. */
    read: (picture: CanvasImageSource, width: number, height: number, longest: number) =>
      new Promise<string>((resolve, reject) => {
        const fail = () => reject(new ChooserFailure('scanCode:fail no reader'))
        const timer = setTimeout(fail, PATIENCE)
        worker.onerror = fail
        worker.onmessage = ({ data }: MessageEvent<string | null>) => {
          clearTimeout(timer)
          if (data === null) fail()
          else resolve(data)
        }
        const scale = Math.min(1, longest / Math.max(width, height))
        canvas.width = Math.max(1, Math.round(width * scale))
        canvas.height = Math.max(1, Math.round(height * scale))
        c.drawImage(picture, 0, 0, canvas.width, canvas.height)
        const pixels = c.getImageData(0, 0, canvas.width, canvas.height)
        worker.postMessage(pixels, [pixels.data.buffer])
      }),
    end: () => worker.terminate(),
  }
}

/** The text of the code in a picture on this phone, "" when there is none. Fails when the phone cannot open the picture. */
export async function readCode(path: string): Promise<string> {
  const picture = await openPicture(await readFile(path))
  const reader = createReader()
  try {
    return await reader.read(picture, picture.width, picture.height, PHOTO)
  } finally {
    reader.end()
    picture.close()
  }
}

export interface Scanner {
  /** The text of the next code that comes into view. */
  next(): Promise<string>
  /** False when this phone does not let the app switch its light. */
  setTorch(on: boolean): Promise<boolean>
  end(): void
}

/**
 * Shows on `view` what the camera sees. `next` fails with "no reader" when what reads codes did not come. Fails with "auth" in its text when the user does not let the app look, and with
 * "https" where the browser lets nobody look who came over plain http.
 */
export async function startScanner(view: HTMLVideoElement): Promise<Scanner> {
  if (simulatedPhone.permissions.camera === false) throw new ChooserFailure('scanCode:fail auth denied')
  if (!navigator.mediaDevices) throw new ChooserFailure('scanCode:fail needs https')
  const wanted = { facingMode: 'environment', width: { ideal: 1280 }, height: { ideal: 720 } }
  const stream = await navigator.mediaDevices.getUserMedia({ video: wanted }).catch((error: DOMException) => {
    throw new ChooserFailure(`scanCode:fail ${error.name === 'NotAllowedError' ? 'auth denied' : error.name}`)
  })
  const [track] = stream.getVideoTracks()
  view.srcObject = stream
  void view.play().catch(() => {})
  const reader = createReader()
  let hasEnded = false

  return {
    async next() {
      for (;;) {
        await new Promise((resolve) => setTimeout(resolve, PAUSE))
        if (hasEnded) return new Promise(() => {})
        const { videoWidth, videoHeight } = view
        const text = videoWidth ? await reader.read(view, videoWidth, videoHeight, GLANCE) : ''
        if (text) return text
      }
    },
    async setTorch(on) {
      // Not in the browser's own types yet.
      const { torch } = (track!.getCapabilities?.() ?? {}) as { torch?: boolean }
      if (!torch) return false
      const light = { advanced: [{ torch: on } as MediaTrackConstraintSet] }
      return track!.applyConstraints(light).then(
        () => true,
        () => false,
      )
    },
    end() {
      hasEnded = true
      reader.end()
      // The phone shows that somebody looks until every track has ended.
      for (const one of stream.getTracks()) one.stop()
      if (view.srcObject === stream) view.srcObject = null
    },
  }
}
