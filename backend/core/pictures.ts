import sharp, { type SharpInput, type SharpOptions } from 'sharp'

// Whatever people send is one of these; a drawing or an AVIF of a few kB can take minutes and all memory.
sharp.block({ operation: ['VipsForeignLoad'] })
sharp.unblock({
  operation: ['Jpeg', 'Png', 'Webp', 'Nsgif'].map((kind) => `VipsForeignLoad${kind}`),
})

export default (input: SharpInput, options?: SharpOptions) => sharp(input, { limitInputPixels: 5e7, ...options })
