const kindOf = (file: Blob) => file.slice(4, 12).text()

/** Whether a file has the format in which many phones keep their photos, and which few browsers can show. */
export const isHeic = async (file: Blob): Promise<boolean> => /^ftyp(hei|hev|mif1|msf1)/.test(await kindOf(file))

/** Pictures from web pages often have this format, under any name. The backend reads none. */
export const isAvif = async (file: Blob): Promise<boolean> => /^ftypavi[fs]/.test(await kindOf(file))

/** Milliseconds: a large photo takes an old phone ten seconds, and what reads it has to come first. */
const PATIENCE = 60_000

let latest: Promise<unknown> = Promise.resolve()
/** One at a time: a photo fills 100 MB while it is read. Fails when there is no picture in it, or no reader. */
export function openHeic(file: Blob): Promise<ImageBitmap> {
  const picture = latest.then(() => read(file))
  latest = picture.catch(() => {})
  return picture
}

async function read(file: Blob): Promise<ImageBitmap> {
  const worker = new Worker(new URL('./heic-worker.ts', import.meta.url), { type: 'module' })
  try {
    return await new Promise((resolve, reject) => {
      const fail = () => reject(new Error('openHeic:fail'))
      setTimeout(fail, PATIENCE)
      worker.onerror = fail
      worker.onmessage = ({ data }: MessageEvent<ImageBitmap | null>) => (data ? resolve(data) : fail())
      worker.postMessage(file)
    })
  } finally {
    worker.terminate()
  }
}
