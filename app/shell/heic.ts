/** Reads the bytes of a picture file that name its format. */
const readPictureFormat = (file: Blob) => file.slice(4, 12).text()

/** Whether a picture has the format HEIC. Many phones use it for photos, but few browsers can show it. */
export const isHeic = async (file: Blob): Promise<boolean> =>
  /^ftyp(hei|hev|mif1|msf1)/.test(await readPictureFormat(file))

/** Whether a picture has the format AVIF, whatever its name. Web pages often use it, but the backend cannot read it. */
export const isAvif = async (file: Blob): Promise<boolean> => /^ftypavi[fs]/.test(await readPictureFormat(file))

/** Milliseconds for decoding a picture. An old phone needs ten seconds, and the decoder must be downloaded first. */
const TIMEOUT_MS = 60_000

let lastDecoding: Promise<unknown> = Promise.resolve()
/**
 * Decodes a HEIC picture. Decodes one at a time, because each needs 100 MB of memory. Rejects if the file is invalid or
 * the decoder cannot be loaded.
 */
export function decodeHeic(file: Blob): Promise<ImageBitmap> {
  const picture = lastDecoding.then(() => decodeInWorker(file))
  lastDecoding = picture.catch(() => {})
  return picture
}

async function decodeInWorker(file: Blob): Promise<ImageBitmap> {
  const worker = new Worker(new URL('./heic-worker.ts', import.meta.url), { type: 'module' })
  try {
    return await new Promise((resolve, reject) => {
      const rejectPicture = () => reject(new Error('openHeic:fail'))
      setTimeout(rejectPicture, TIMEOUT_MS)
      worker.onerror = rejectPicture
      worker.onmessage = ({ data }: MessageEvent<ImageBitmap | null>) => (data ? resolve(data) : rejectPicture())
      worker.postMessage(file)
    })
  } finally {
    worker.terminate()
  }
}
