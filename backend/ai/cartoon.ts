import sharp from '../core/pictures'

const INK = [74, 44, 30]
const SIDE = 720
/** Of the white edge, in pixels. */
const RIM = 11

const part = (value: number) => Math.max(0, Math.min(1, value))

/**
 * The middle of a photo as a flat, outlined picture in a round window with a white rim, as PNG. It looks for no animal,
 * so it can miss none. `share` is how much of the photo's shorter side it shows.
 */
export async function drawCartoon(photo: Buffer, share = 1): Promise<Buffer> {
  const whole = Math.round(SIDE / share)
  const margin = Math.floor((whole - SIDE) / 2)
  const calm = await sharp(photo)
    .resize(whole, whole, { fit: 'cover' })
    .extract({ left: margin, top: margin, width: SIDE, height: SIDE })
    .median(7)
    .median(7)
    .png({ compressionLevel: 1 })
    .toBuffer()
  const few = await sharp(calm)
    .modulate({ saturation: 1.3, brightness: 1.06 })
    .blur(2)
    .png({ palette: true, colours: 16, dither: 0, effort: 10 })
    .toBuffer()
  const flat = await sharp(few).removeAlpha().median(9).raw().toBuffer()
  // Lines stand where colours meet: a difference of two blurs.
  const grey = await sharp(calm).greyscale().png({ compressionLevel: 1 }).toBuffer()
  const blurred = (radius: number) => sharp(grey).blur(radius).extractChannel(0).raw().toBuffer()
  const [near, far] = await Promise.all([blurred(1.6), blurred(5)])

  const art = Buffer.alloc(SIDE * SIDE * 4)
  for (let i = 0; i < SIDE * SIDE; i++) {
    const toEdge = SIDE / 2 - 1 - Math.hypot((i % SIDE) - SIDE / 2, Math.floor(i / SIDE) - SIDE / 2)
    const ink = Math.max(part((far[i]! - near[i]! - 5) / 10) * 0.88, part(RIM + 7 - toEdge))
    const white = part(RIM - toEdge)
    for (let colour = 0; colour < 3; colour++)
      art[i * 4 + colour] = (flat[i * 3 + colour]! * (1 - ink) + INK[colour]! * ink) * (1 - white) + 255 * white
    art[i * 4 + 3] = part(toEdge) * 255
  }
  return sharp(art, { raw: { width: SIDE, height: SIDE, channels: 4 } })
    .png()
    .toBuffer()
}
