import * as device from '../devices'
import {
  cropPicture,
  drawEmoji,
  placePicture,
  addLayers,
  createPicture,
  rect,
  drawShadow,
  drawStandingEmoji,
} from '../draw'
import { meadow } from './garden'

/** Shown to new users who haven't added a space yet, which is a tank, a terrarium or a cage. */
export const emptyHomePicture = cropPicture(
  addLayers(
    meadow,
    drawShadow(620, 632, 190, 26),
    drawEmoji('house-with-garden', 620, 480, 330),
    drawStandingEmoji('dog', 390, 650, 190, { flip: true }),
    drawStandingEmoji('cat', 850, 650, 170),
  ),
  1080,
  526,
)

/**
 * Creates a very wide picture with all objects in the middle, so that narrow and wide cards show them completely. The
 * objects are drawn in an area of 520 by 440 pixels.
 */
const createWideRoom = (wallColor: string, floorColor: string, ...layers: string[]) =>
  createPicture(
    1980,
    440,
    rect(0, 0, 1980, 440, wallColor),
    rect(0, 330, 1980, 110, floorColor),
    placePicture(createPicture(520, 440, ...layers), 691, -58, 598),
  )

/** Shown in a space without pets and devices, above the button that adds a pet. */
export const emptyPetsPicture = createWideRoom(
  '#ffeccd',
  '#f6d3a4',
  drawStandingEmoji('dog', 200, 380, 240, { flip: true }),
  drawStandingEmoji('cat', 370, 390, 190),
)

/** Shown in a space without devices, above the button that adds one. */
export const emptyDevicesPicture = createWideRoom(
  '#dbf0f5',
  '#b6dfe8',
  drawShadow(190, 384, 130, 20),
  placePicture(device.feeder, 60, 130, 260),
  drawShadow(390, 384, 80, 14),
  placePicture(device.camera, 310, 220, 160),
)
