import { CATEGORY } from '../../app/data/general/codes'
import { BREEDS, guideCoverOf, portraitOf } from '../../backend/pets/breeds'
import { crop, inset, over, shade, type Picture } from '../draw'
import { balcony } from '../scenes/balcony'
import { meadow, pondInTheMeadow } from '../scenes/garden'
import { bareBirdCage, cage, catCorner, livingRoom } from '../scenes/room'
import { plantedTank, reef, tank } from '../scenes/tank'
import { terrarium } from '../scenes/terrarium'
import { species } from '.'

interface Place {
  home: Picture
  size: number
  /** Its middle and its lower edge. Who is seen to the chest only rises from below the picture. */
  x?: number
  y: number
  swims?: boolean
}

const FISH: Place = { home: plantedTank, size: 470, y: 560, swims: true }
const POT: Place = { home: balcony, size: 500, y: 662 }
const INDOORS: Place = { home: livingRoom, size: 500, x: 800, y: 662 }

/** Where the animals and plants of each category are at home. */
const PLACES: Record<number, Place> = {
  [CATEGORY.FISH]: FISH,
  [CATEGORY.SHRIMPS]: { home: plantedTank, size: 420, y: 650, swims: true },
  [CATEGORY.TURTLES]: { home: terrarium, size: 480, x: 850, y: 700 },
  [CATEGORY.LIZARDS]: { home: terrarium, size: 460, x: 850, y: 690 },
  [CATEGORY.CATS]: { home: catCorner, size: 560, y: 700 },
  [CATEGORY.DOGS]: { home: meadow, size: 600, y: 740 },
  [CATEGORY.RABBITS]: { home: cage, size: 500, y: 660 },
  [CATEGORY.HAMSTERS]: { home: cage, size: 420, y: 640 },
  [CATEGORY.BIRDS]: { home: bareBirdCage, size: 440, y: 570, swims: true },
  [CATEGORY.FOLIAGE]: INDOORS,
  [CATEGORY.SUCCULENTS]: { ...POT, size: 460 },
  [CATEGORY.FLOWERS]: POT,
  [CATEGORY.SHADE_PLANTS]: INDOORS,
  [CATEGORY.HERBS]: POT,
  [CATEGORY.WATER_PLANTS]: { home: pondInTheMeadow, size: 480, y: 640, swims: true },
}

/** Those that live elsewhere, by their English names. */
const ELSEWHERE: Record<string, Place> = {
  Clownfish: { ...FISH, home: reef, y: 500 },
  Goldfish: { ...FISH, home: tank },
  Koi: { home: pondInTheMeadow, size: 330, y: 690, swims: true },
  Narcissus: INDOORS,
  Pennywort: INDOORS,
  'Bowl Lotus': POT,
  Duckweed: POT,
}

function atHome(portrait: Picture, { home, size, x = home.width / 2, y, swims }: Place) {
  const shadow = swims ? '' : shade(x, y - size * 0.05, size * 0.4, size * 0.06)
  return crop(over(home, shadow, inset(portrait, x - size / 2, y - size, size)), 1100, 620)
}

/** The wide picture above each guide: the breed's portrait in the home of its kind. */
export const guideCovers: Record<string, Picture> = Object.fromEntries(
  BREEDS.map(({ category, enName }) => {
    const place = ELSEWHERE[enName] ?? PLACES[category]!
    return [guideCoverOf(enName), atHome(species[portraitOf(enName)]!, place)]
  }),
)
