import { existsSync } from 'node:fs'
import { mkdir, rename } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import sharp, { inTurn } from './pictures'

/** The shorter side: enough for a tile that fills a third of a phone with three pixels to a point. */
const SIDE = 480

/** Where the small version of an uploaded picture lies, once somebody has asked for it. It goes with the picture. */
export const smallVersionOf = (picture: string) => join(dirname(picture), 'small', `${basename(picture)}.webp`)

const underWay = new Map<string, Promise<void>>()

async function shrink(picture: string, small: string) {
  await mkdir(dirname(small), { recursive: true })
  await sharp(picture)
    .rotate()
    .resize(SIDE, SIDE, { fit: 'outside', withoutEnlargement: true })
    .webp({ quality: 78 })
    .toFile(`${small}.part`)
  await rename(`${small}.part`, small)
}

/** Makes the small version for who asks, unless it is there. Fails where the picture cannot be read. */
export async function makeSmallVersion(picture: string, caller: string): Promise<string> {
  const small = smallVersionOf(picture)
  if (existsSync(small)) return small
  if (!underWay.has(small))
    underWay.set(
      small,
      inTurn(caller, () => shrink(picture, small)).finally(() => underWay.delete(small)),
    )
  await underWay.get(small)
  return small
}
