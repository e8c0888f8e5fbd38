import { figure, group, picture, type Picture } from './draw'

/** How an animal's own colours change: how full they are, times and plus for their light, degrees round the circle. */
type Coat = [fullness: number, times: number, plus: number, turn?: number]

const FUR: Record<string, Coat> = {
  white: [0.2, 0.95, 0.2],
  cream: [0.5, 0.95, 0.1],
  grey: [0.12, 0.82, 0],
  brown: [0.75, 0.58, 0],
  black: [0.25, 0.38, 0.02],
}
const SCALES: Record<string, Coat> = {
  red: [1.2, 1, 0, 150],
  green: [1, 1, 0, 270],
  violet: [0.9, 1, 0, 60],
  silver: [0.25, 0.8, 0.22],
  dark: [0.5, 0.5, 0],
}
const FEATHERS: Record<string, Coat> = {
  green: [1, 1, 0, 150],
  blue: [1, 1, 0, 270],
  silver: [0.25, 0.8, 0.22],
}

const dyed = (name: string, [fullness, times, plus, turn = 0]: Coat, size = 324): Picture => {
  const light = ['R', 'G', 'B'].map((part) => `<feFunc${part} type="linear" slope="${times}" intercept="${plus}"/>`)
  const dye = `<filter id="dye" color-interpolation-filters="sRGB"><feColorMatrix type="hueRotate" values="${turn}"/><feColorMatrix type="saturate" values="${fullness}"/><feComponentTransfer>${light.join('')}</feComponentTransfer></filter>`
  return picture(size, size, dye, group('filter="url(#dye)"', figure(name, size / 2, size / 2, size)))
}

const inColours = (animals: Record<string, string>, coats: Record<string, Coat>) =>
  Object.entries(animals).flatMap(([file, name]) =>
    Object.entries(coats).map(([colour, coat]) => [`sample/pet/${file}-${colour}.png`, dyed(name, coat)]),
  )

/** Animals whose breeds are told apart by their colour, cut out. */
export const coats: Record<string, Picture> = Object.fromEntries([
  ...inColours({ cat: 'cat', dog: 'dog', rabbit: 'rabbit', hamster: 'hamster', shrimp: 'shrimp' }, FUR),
  ...inColours({ angelfish: 'tropical-fish', 'blue-fish': 'fish' }, SCALES),
  ...inColours({ parrot: 'parrot' }, FEATHERS),
])
