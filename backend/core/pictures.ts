import sharp, { type SharpInput, type SharpOptions } from 'sharp'
import { createTurns } from './turns'

// Whatever people send is one of these; a drawing or an AVIF of a few kB can take minutes and all memory.
sharp.block({ operation: ['VipsForeignLoad'] })
sharp.unblock({
  operation: ['Jpeg', 'Png', 'Webp', 'Nsgif'].map((kind) => `VipsForeignLoad${kind}`),
})

/** For whatever reads or draws whole pictures: more at a time would keep the few threads that also read every file. */
export const inTurn = createTurns(2)

export default (input: SharpInput, options?: SharpOptions) => sharp(input, { limitInputPixels: 5e7, ...options })
