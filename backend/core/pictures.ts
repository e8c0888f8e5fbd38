import sharp, { type SharpInput, type SharpOptions } from 'sharp'
import { createFairQueue } from './fair-queue'

// Allows only the formats that users send. An SVG or AVIF file of a few kB could take minutes and use up the memory.
sharp.block({ operation: ['VipsForeignLoad'] })
sharp.unblock({
  operation: ['Jpeg', 'Png', 'Webp', 'Nsgif'].map((kind) => `VipsForeignLoad${kind}`),
})

/**
 * Runs work that reads or draws a whole picture, two at a time. More would use all threads of Node.js, which are also
 * needed to read files.
 */
export const runPictureWork = createFairQueue(2)

/** Maximum number of pixels of a picture. Larger ones can't be opened. */
const MAX_PIXELS = 5e7
/**
 * Maximum number of pixels of a progressive picture. It is read once for each of its layers, and a small file may have
 * thousands of them.
 */
const MAX_PROGRESSIVE_PIXELS = 1.6e7

/** Opens a picture with `sharp`. Use this in place of `sharp`, because it limits the size. */
const openPicture = (input: SharpInput, options?: SharpOptions) =>
  sharp(input, { limitInputPixels: MAX_PIXELS, ...options })
export default openPicture

/**
 * Maximum number of metadata segments in a JPEG. Each of them needs memory. The count is too high by a few, because
 * some other bytes look the same.
 */
const MAX_JPEG_SEGMENTS = 10_000

function hasTooManySegments(jpeg: Buffer): boolean {
  let count = 0
  for (let at = 0; at < jpeg.length; at++) if (jpeg[at] === 0xff && jpeg[at + 1]! >> 4 === 0xe) count++
  return count > MAX_JPEG_SEGMENTS
}

/**
 * Whether a file is a picture that can be read quickly. Only a `Buffer` is checked for too many segments.
 * `removeMetadata` has already checked files on the disk.
 */
export const isReadablePicture = async (input: SharpInput): Promise<boolean> => {
  if (input instanceof Buffer && hasTooManySegments(input)) return false
  return openPicture(input)
    .metadata()
    .then(
      ({ width, height, isProgressive }) => !isProgressive || width * height <= MAX_PROGRESSIVE_PIXELS,
      () => false,
    )
}
