import { existsSync } from 'node:fs'
import { mkdir, rename } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import sharp, { runPictureWork } from './pictures'

/**
 * Shorter side of a small picture in pixels. That is enough for a third of the width of a phone at triple pixel
 * density.
 */
const SHORTER_SIDE = 480

/**
 * Returns the path of the small version of an uploaded picture. It is created at the first request and removed together
 * with the picture.
 */
export const buildSmallPicturePath = (picturePath: string) =>
  join(dirname(picturePath), 'small', `${basename(picturePath)}.webp`)

/** Small pictures that are being created now, by path. */
const runningJobs = new Map<string, Promise<void>>()

async function saveSmallPicture(picturePath: string, smallPath: string) {
  await mkdir(dirname(smallPath), { recursive: true })
  await sharp(picturePath)
    .rotate()
    .resize(SHORTER_SIDE, SHORTER_SIDE, { fit: 'outside', withoutEnlargement: true })
    .webp({ quality: 78 })
    .toFile(`${smallPath}.part`)
  await rename(`${smallPath}.part`, smallPath)
}

/**
 * Creates the small version of a picture, unless it exists, and returns its path. Fails if the picture can't be read.
 */
export async function createSmallPicture(picturePath: string, clientId: string): Promise<string> {
  const smallPath = buildSmallPicturePath(picturePath)
  if (existsSync(smallPath)) return smallPath
  if (!runningJobs.has(smallPath))
    runningJobs.set(
      smallPath,
      runPictureWork(clientId, () => saveSmallPicture(picturePath, smallPath)).finally(() =>
        runningJobs.delete(smallPath),
      ),
    )
  await runningJobs.get(smallPath)
  return smallPath
}
