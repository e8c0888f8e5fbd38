import sharp, { type SharpInput, type SharpOptions } from 'sharp'
import { createTurns } from './turns'

// Whatever people send is one of these; a drawing or an AVIF of a few kB can take minutes and all memory.
sharp.block({ operation: ['VipsForeignLoad'] })
sharp.unblock({
  operation: ['Jpeg', 'Png', 'Webp', 'Nsgif'].map((kind) => `VipsForeignLoad${kind}`),
})

/** For whatever reads or draws whole pictures. More at a time would take all the threads that also read files. */
export const inTurn = createTurns(2)

const MOST_PIXELS = 5e7
/** For progressive pictures: they are read once for each of their layers, and a small file may have thousands. */
const MOST_LAYERED = 1.6e7

const read = (input: SharpInput, options?: SharpOptions) => sharp(input, { limitInputPixels: MOST_PIXELS, ...options })
export default read

/** Notes in a JPEG, each of which takes memory while it is read. By chance some bytes look like one. */
const MOST_NOTES = 10_000

function hasManyNotes(jpeg: Buffer): boolean {
  let count = 0
  for (let at = 0; at < jpeg.length; at++) if (jpeg[at] === 0xff && jpeg[at + 1]! >> 4 === 0xe) count++
  return count > MOST_NOTES
}

/** Whether it is a picture, and one that can be drawn in good time. Those on the disk have been looked through before. */
export const isPicture = async (input: SharpInput): Promise<boolean> => {
  if (input instanceof Buffer && hasManyNotes(input)) return false
  return read(input)
    .metadata()
    .then(
      ({ width, height, isProgressive }) => !isProgressive || width * height <= MOST_LAYERED,
      () => false,
    )
}
