import { readFile } from 'node:fs/promises'
import sharp from '../core/pictures'
import { madeFile } from '../core/made-files'
import { drawCartoon } from './cartoon'

/** One of the scenes that `art/stickers.ts` draws: where the pet goes between its two layers. */
interface Scene {
  title: string
  text: string
  pets: { x: number; y: number; size: number; turn?: number; flip?: boolean }[]
}

export interface Sticker extends Pick<Scene, 'title' | 'text'> {
  /** JPEG */
  picture: Buffer
}

const layer = async (name: string) => (await madeFile(`sample/sticker/${name}`))!

async function placePet(cartoon: Buffer, { x, y, size, turn = 0, flip = false }: Scene['pets'][number]) {
  const upright = await sharp(cartoon).resize(size).flop(flip).toBuffer()
  const { data: input, info } = await sharp(upright)
    .rotate(turn, { background: '#0000' })
    .toBuffer({ resolveWithObject: true })
  return { input, left: Math.round(x - info.width / 2), top: Math.round(y - info.height / 2) }
}

/** The pet of a photo in nine scenes. */
export async function makeStickers(photo: Buffer): Promise<Sticker[]> {
  const scenes: Scene[] = JSON.parse(await readFile(await layer('plan.json'), 'utf8'))
  const cartoon = await drawCartoon(photo, 0.86)
  return Promise.all(
    scenes.map(async ({ title, text, pets }, place) => {
      const placed = await Promise.all(pets.map((pet) => placePet(cartoon, pet)))
      const picture = await sharp(await layer(`${place}-back.png`))
        .composite([...placed, { input: await layer(`${place}-front.png`) }])
        .jpeg({ quality: 90, chromaSubsampling: '4:4:4' })
        .toBuffer()
      return { title, text, picture }
    }),
  )
}
