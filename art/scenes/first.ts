import * as device from '../devices'
import { crop, figure, inset, over, picture, rect, shade, standing } from '../draw'
import { meadow } from './garden'

/** What a new user sees where there will be spaces, pets and devices. */
export const firstHome = crop(
  over(
    meadow,
    shade(620, 632, 190, 26),
    figure('house-with-garden', 620, 480, 330),
    standing('dog', 390, 650, 190, { flip: true }),
    standing('cat', 850, 650, 170),
  ),
  1080,
  526,
)

/** Figures in the middle of a wide room: cards as narrow as a thumb and as wide as a tablet show them whole. */
const inRoom = (wall: string, ground: string, ...figures: string[]) =>
  picture(
    1980,
    440,
    rect(0, 0, 1980, 440, wall),
    rect(0, 330, 1980, 110, ground),
    inset(picture(520, 440, ...figures), 691, -58, 598),
  )

export const firstPets = inRoom(
  '#ffeccd',
  '#f6d3a4',
  standing('dog', 200, 380, 240, { flip: true }),
  standing('cat', 370, 390, 190),
)

export const firstDevices = inRoom(
  '#dbf0f5',
  '#b6dfe8',
  shade(190, 384, 130, 20),
  inset(device.feeder, 60, 130, 260),
  shade(390, 384, 80, 14),
  inset(device.camera, 310, 220, 160),
)
