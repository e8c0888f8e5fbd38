import { readFile } from 'node:fs/promises'
import sharp from '../core/pictures'
import { findOrGenerateFile } from '../core/generated-files'
import { drawCartoon } from './cartoon'

/** A picture that `art/stickers.ts` draws as two layers. The pets are placed between them. */
interface StickerScene {
  title: string
  text: string
  pets: { x: number; y: number; size: number; turn?: number; flip?: boolean }[]
}

export interface Sticker extends Pick<StickerScene, 'title' | 'text'> {
  /** JPEG */
  picture: Buffer
}

const getLayerFile = async (name: string) => (await findOrGenerateFile(`sample/sticker/${name}`))!

async function placePet(cartoon: Buffer, { x, y, size, turn = 0, flip = false }: StickerScene['pets'][number]) {
  const upright = await sharp(cartoon).resize(size).flop(flip).toBuffer()
  const { data: input, info } = await sharp(upright)
    .rotate(turn, { background: '#0000' })
    .toBuffer({ resolveWithObject: true })
  return { input, left: Math.round(x - info.width / 2), top: Math.round(y - info.height / 2) }
}

/** Creates nine stickers with the pet of a photo. */
export async function createStickers(photo: Buffer): Promise<Sticker[]> {
  const scenes: StickerScene[] = JSON.parse(await readFile(await getLayerFile('plan.json'), 'utf8'))
  const cartoon = await drawCartoon(photo, 0.86)
  return Promise.all(
    scenes.map(async ({ title, text, pets }, index) => {
      const placed = await Promise.all(pets.map((pet) => placePet(cartoon, pet)))
      const picture = await sharp(await getLayerFile(`${index}-back.png`))
        .composite([...placed, { input: await getLayerFile(`${index}-front.png`) }])
        .jpeg({ quality: 90, chromaSubsampling: '4:4:4' })
        .toBuffer()
      return { title, text, picture }
    }),
  )
}
