import sharp, { type SharpInput, type SharpOptions } from 'sharp'
import { createTurns } from './turns'

// Whatever people send is one of these; a drawing or an AVIF of a few kB can take minutes and all memory.
sharp.block({ operation: ['VipsForeignLoad'] })
sharp.unblock({
  operation: ['Jpeg', 'Png', 'Webp', 'Nsgif'].map((kind) => `VipsForeignLoad${kind}`),
})

/** For whatever reads or draws whole pictures: more at a time would keep the few threads that also read every file. */
export const inTurn = createTurns(2)

const MOST_PIXELS = 5e7
/** Of a picture that comes in ever finer layers: it is gone through for each of them, a thousand times if it says so. */
const MOST_LAYERED = 1.6e7

const read = (input: SharpInput, options?: SharpOptions) => sharp(input, { limitInputPixels: MOST_PIXELS, ...options })
export default read

/** Whether it is a picture, and one that can be drawn in good time. */
export const isPicture = (input: SharpInput): Promise<boolean> =>
  read(input)
    .metadata()
    .then(
      ({ width, height, isProgressive }) => !isProgressive || width * height <= MOST_LAYERED,
      () => false,
    )
