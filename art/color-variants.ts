import { drawEmoji, group, createPicture, type Picture } from './draw'

/**
 * How the colours of an emoji change. `saturation` and `brightness` are factors. `lightening` is added to red, green
 * and blue, where 1 is the full value. `hueDegrees` turns the hue on the colour wheel.
 */
type ColorChange = [saturation: number, brightness: number, lightening: number, hueDegrees?: number]

const FUR_COLORS: Record<string, ColorChange> = {
  white: [0.2, 0.95, 0.2],
  cream: [0.5, 0.95, 0.1],
  grey: [0.12, 0.82, 0],
  brown: [0.75, 0.58, 0],
  black: [0.25, 0.38, 0.02],
}
const FISH_COLORS: Record<string, ColorChange> = {
  red: [1.2, 1, 0, 150],
  green: [1, 1, 0, 270],
  violet: [0.9, 1, 0, 60],
  silver: [0.25, 0.8, 0.22],
  dark: [0.5, 0.5, 0],
}
const FEATHER_COLORS: Record<string, ColorChange> = {
  green: [1, 1, 0, 150],
  blue: [1, 1, 0, 270],
  silver: [0.25, 0.8, 0.22],
}

/** Creates a picture of an emoji in other colours. `size` is the width and height in pixels. */
const createRecoloredEmoji = (
  name: string,
  [saturation, brightness, lightening, hueDegrees = 0]: ColorChange,
  size = 324,
): Picture => {
  const channelFunctions = ['R', 'G', 'B'].map(
    (part) => `<feFunc${part} type="linear" slope="${brightness}" intercept="${lightening}"/>`,
  )
  const filter = `<filter id="dye" color-interpolation-filters="sRGB"><feColorMatrix type="hueRotate" values="${hueDegrees}"/><feColorMatrix type="saturate" values="${saturation}"/><feComponentTransfer>${channelFunctions.join('')}</feComponentTransfer></filter>`
  return createPicture(size, size, filter, group('filter="url(#dye)"', drawEmoji(name, size / 2, size / 2, size)))
}

/** Returns a picture for each animal in each colour, as entries of file path and picture. */
const createColorVariants = (emojiNames: Record<string, string>, colorChanges: Record<string, ColorChange>) =>
  Object.entries(emojiNames).flatMap(([file, name]) =>
    Object.entries(colorChanges).map(([color, change]) => [
      `sample/pet/${file}-${color}.png`,
      createRecoloredEmoji(name, change),
    ]),
  )

/** Animals in several colours, on a transparent background, by file path. */
export const colorVariants: Record<string, Picture> = Object.fromEntries([
  ...createColorVariants(
    { cat: 'cat', dog: 'dog', rabbit: 'rabbit', hamster: 'hamster', shrimp: 'shrimp' },
    FUR_COLORS,
  ),
  ...createColorVariants({ angelfish: 'tropical-fish', 'blue-fish': 'fish' }, FISH_COLORS),
  ...createColorVariants({ parrot: 'parrot' }, FEATHER_COLORS),
])
