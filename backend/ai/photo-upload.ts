import type { FastifyReply, FastifyRequest } from 'fastify'
import sharp, { isReadablePicture } from '../core/pictures'
import { NOT_POSSIBLE, refuse } from '../core/routes'
import { getClientId } from '../core/request-limits'
import type { Store } from '../core/store'
import { defineDailyLimit, createDailyLimit } from '../core/daily-limit'

const MEGABYTE = 1024 * 1024
/**
 * How many photos of a client are processed at the same time. More than one is allowed, because a phone that loses its
 * connection tries again at once.
 */
const MAX_SIMULTANEOUS_PHOTOS = 3
/** A limit is needed, because the pictures created from the photos stay on the disk for a day. */
const MAX_PHOTOS_PER_DAY = 200
const PHOTO_COUNTS = defineDailyLimit('photos-to-draw')

/** Returns a function that reads the uploaded photo of a request. It refuses clients that send too many photos. */
export function createPhotoReceiver(store: Store) {
  const dailyPhotos = createDailyLimit(store, PHOTO_COUNTS, MAX_PHOTOS_PER_DAY)
  /** The client id of each photo that is being processed. It is removed when the reply was sent. */
  const activeClients: string[] = []

  return async (request: FastifyRequest, reply: FastifyReply, maxSize = 50 * MEGABYTE): Promise<Buffer> => {
    const clientId = getClientId(request)
    if (dailyPhotos.isLimitReached(clientId)) refuse(NOT_POSSIBLE, '今天已经生成了很多图片，请明天再来')
    if (activeClients.filter((activeClient) => activeClient === clientId).length >= MAX_SIMULTANEOUS_PHOTOS)
      refuse(NOT_POSSIBLE, '之前的照片还在处理，请稍后再试')
    activeClients.push(clientId)
    reply.raw.once('close', () => activeClients.splice(activeClients.indexOf(clientId), 1))
    // Allows one more byte, because a file with exactly the maximum size would count as incomplete.
    const part = await request.file({ limits: { fileSize: maxSize + 1 }, throwFileSizeLimit: false })
    const file = (await part?.toBuffer()) ?? refuse(NOT_POSSIBLE, '请先选择照片')
    if (file.length > maxSize) refuse(NOT_POSSIBLE, `图片大小不能超过 ${maxSize / MEGABYTE}MB`)
    dailyPhotos.addToCount(clientId)
    return file
  }
}

const UNREADABLE_MESSAGE = '无法读取这张照片，请换一张 JPG 或 PNG'

/** Converts a photo to JPEG, turns it upright and makes it smaller if necessary. */
export async function normalizePhoto(file: Buffer): Promise<Buffer> {
  if (!(await isReadablePicture(file))) refuse(NOT_POSSIBLE, UNREADABLE_MESSAGE)
  try {
    return await sharp(file, { failOn: 'truncated' })
      .rotate()
      .resize(1600, 1600, { fit: 'inside', withoutEnlargement: true })
      .flatten({ background: '#fff' })
      .toColourspace('srgb')
      .jpeg({ quality: 92 })
      .toBuffer()
  } catch {
    return refuse(NOT_POSSIBLE, UNREADABLE_MESSAGE)
  }
}
