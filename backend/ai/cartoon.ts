import sharp from '../core/pictures'

const OUTLINE_COLOUR = [74, 44, 30]
const PICTURE_SIZE = 720
/** Width of the white edge in pixels. */
const RIM_WIDTH = 11

const clampFraction = (value: number) => Math.max(0, Math.min(1, value))

/**
 * Turns the middle of a photo into a cartoon with dark outlines, in a circle with a white edge. Returns a PNG. It
 * doesn't search for an animal, so it works with every photo. `visibleShare` is how much of the photo's shorter side is
 * visible, from 0 to 1.
 */
export async function drawCartoon(photo: Buffer, visibleShare = 1): Promise<Buffer> {
  const resizedSize = Math.round(PICTURE_SIZE / visibleShare)
  const margin = Math.floor((resizedSize - PICTURE_SIZE) / 2)
  const smoothed = await sharp(photo)
    .resize(resizedSize, resizedSize, { fit: 'cover' })
    .extract({ left: margin, top: margin, width: PICTURE_SIZE, height: PICTURE_SIZE })
    .median(7)
    .median(7)
    .png({ compressionLevel: 1 })
    .toBuffer()
  const reduced = await sharp(smoothed)
    .modulate({ saturation: 1.3, brightness: 1.06 })
    .blur(2)
    .png({ palette: true, colours: 16, dither: 0, effort: 10 })
    .toBuffer()
  const pixels = await sharp(reduced).removeAlpha().median(9).raw().toBuffer()
  // Finds outlines where the difference between two blurred copies is large.
  const greyscale = await sharp(smoothed).greyscale().png({ compressionLevel: 1 }).toBuffer()
  const blurGreyscale = (radius: number) => sharp(greyscale).blur(radius).extractChannel(0).raw().toBuffer()
  const [slightlyBlurred, stronglyBlurred] = await Promise.all([blurGreyscale(1.6), blurGreyscale(5)])

  const result = Buffer.alloc(PICTURE_SIZE * PICTURE_SIZE * 4)
  for (let i = 0; i < PICTURE_SIZE * PICTURE_SIZE; i++) {
    const edgeDistance =
      PICTURE_SIZE / 2 -
      1 -
      Math.hypot((i % PICTURE_SIZE) - PICTURE_SIZE / 2, Math.floor(i / PICTURE_SIZE) - PICTURE_SIZE / 2)
    const outlineShare = Math.max(
      clampFraction((stronglyBlurred[i]! - slightlyBlurred[i]! - 5) / 10) * 0.88,
      clampFraction(RIM_WIDTH + 7 - edgeDistance),
    )
    const rimShare = clampFraction(RIM_WIDTH - edgeDistance)
    for (let colour = 0; colour < 3; colour++)
      result[i * 4 + colour] =
        (pixels[i * 3 + colour]! * (1 - outlineShare) + OUTLINE_COLOUR[colour]! * outlineShare) * (1 - rimShare) +
        255 * rimShare
    result[i * 4 + 3] = clampFraction(edgeDistance) * 255
  }
  return sharp(result, { raw: { width: PICTURE_SIZE, height: PICTURE_SIZE, channels: 4 } })
    .png()
    .toBuffer()
}
