import { CATEGORY } from '../../app/data/general/codes'
import { BREEDS, buildGuideCoverPath, buildPortraitPath } from '../../backend/pets/breeds'
import { cropPicture, placePicture, addLayers, drawShadow, type Picture } from '../draw'
import { balcony } from '../scenes/balcony'
import { meadow, pondInTheMeadow } from '../scenes/garden'
import { bareBirdCage, cage, catCorner, livingRoom } from '../scenes/room'
import { plantedTank, reef, tank } from '../scenes/tank'
import { terrarium } from '../scenes/terrarium'
import { breedPortraits } from '.'

/** The scene in which a pet or plant is shown, and its place there. */
interface Setting {
  scene: Picture
  /** Width and height of the pet's portrait in pixels. */
  size: number
  /** The middle of the portrait. */
  x?: number
  /** The lower edge of the portrait. It can be below the scene, to hide where a dog's portrait ends at the chest. */
  y: number
  /** True if the pet swims or sits on a branch, so that it has no shadow on the ground. */
  isFloating?: boolean
}

const IN_TANK: Setting = { scene: plantedTank, size: 470, y: 560, isFloating: true }
const ON_BALCONY: Setting = { scene: balcony, size: 500, y: 662 }
const IN_LIVING_ROOM: Setting = { scene: livingRoom, size: 500, x: 800, y: 662 }

/** The scene for each category of pets and plants. */
const SETTINGS: Record<number, Setting> = {
  [CATEGORY.FISH]: IN_TANK,
  [CATEGORY.SHRIMPS]: { scene: plantedTank, size: 420, y: 650, isFloating: true },
  [CATEGORY.TURTLES]: { scene: terrarium, size: 480, x: 850, y: 700 },
  [CATEGORY.LIZARDS]: { scene: terrarium, size: 460, x: 850, y: 690 },
  [CATEGORY.CATS]: { scene: catCorner, size: 560, y: 700 },
  [CATEGORY.DOGS]: { scene: meadow, size: 600, y: 740 },
  [CATEGORY.RABBITS]: { scene: cage, size: 500, y: 660 },
  [CATEGORY.HAMSTERS]: { scene: cage, size: 420, y: 640 },
  [CATEGORY.BIRDS]: { scene: bareBirdCage, size: 440, y: 570, isFloating: true },
  [CATEGORY.FOLIAGE]: IN_LIVING_ROOM,
  [CATEGORY.SUCCULENTS]: { ...ON_BALCONY, size: 460 },
  [CATEGORY.FLOWERS]: ON_BALCONY,
  [CATEGORY.SHADE_PLANTS]: IN_LIVING_ROOM,
  [CATEGORY.HERBS]: ON_BALCONY,
  [CATEGORY.WATER_PLANTS]: { scene: pondInTheMeadow, size: 480, y: 640, isFloating: true },
}

/** Breeds that need another scene than the rest of their category, by English name. */
const SETTINGS_OF_BREEDS: Record<string, Setting> = {
  Clownfish: { ...IN_TANK, scene: reef, y: 500 },
  Goldfish: { ...IN_TANK, scene: tank },
  Koi: { scene: pondInTheMeadow, size: 330, y: 690, isFloating: true },
  Narcissus: IN_LIVING_ROOM,
  Pennywort: IN_LIVING_ROOM,
  'Bowl Lotus': ON_BALCONY,
  Duckweed: ON_BALCONY,
}

function createGuideCover(portrait: Picture, { scene, size, x = scene.width / 2, y, isFloating }: Setting) {
  const shadow = isFloating ? '' : drawShadow(x, y - size * 0.05, size * 0.4, size * 0.06)
  return cropPicture(addLayers(scene, shadow, placePicture(portrait, x - size / 2, y - size, size)), 1100, 620)
}

/**
 * The wide picture at the top of each breed's care guide, by file path. It shows the breed in its usual surroundings.
 */
export const guideCovers: Record<string, Picture> = Object.fromEntries(
  BREEDS.map(({ category, enName }) => {
    const setting = SETTINGS_OF_BREEDS[enName] ?? SETTINGS[category]!
    return [buildGuideCoverPath(enName), createGuideCover(breedPortraits[buildPortraitPath(enName)]!, setting)]
  }),
)
