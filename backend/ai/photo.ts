import type { FastifyReply, FastifyRequest } from 'fastify'
import sharp, { isPicture } from '../core/pictures'
import { NOT_POSSIBLE, refuse } from '../core/area'
import { callerOf } from '../core/door'
import type { Store } from '../core/store'
import { defineTries, triesOf } from '../core/tries'

const MB = 1024 * 1024
/** Photos of one caller at the same time. More than one, since a phone that lost its network tries again at once. */
const MOST_AT_ONCE = 3
/** What is drawn from a photo lies on the disk for a day. */
const MOST_A_DAY = 200
const PHOTOS = defineTries('photos-to-draw')

/** Takes in photos from which something is to be drawn, as they come. */
export function photoReceiver(store: Store) {
  const received = triesOf(store, PHOTOS, MOST_A_DAY)
  /** The callers whose photos are held in memory until they have their answers, once for each photo. */
  const callers: string[] = []

  return async (request: FastifyRequest, reply: FastifyReply, largest = 50 * MB): Promise<Buffer> => {
    const caller = callerOf(request)
    if (received.areUsedUp(caller)) refuse(NOT_POSSIBLE, '今天已经生成了很多图片，请明天再来')
    if (callers.filter((one) => one === caller).length >= MOST_AT_ONCE)
      refuse(NOT_POSSIBLE, '之前的照片还在处理，请稍后再试')
    callers.push(caller)
    reply.raw.once('close', () => callers.splice(callers.indexOf(caller), 1))
    // One byte more, or a file of exactly that size would count as cut off.
    const part = await request.file({ limits: { fileSize: largest + 1 }, throwFileSizeLimit: false })
    const file = (await part?.toBuffer()) ?? refuse(NOT_POSSIBLE, '请先选择照片')
    if (file.length > largest) refuse(NOT_POSSIBLE, `图片大小不能超过 ${largest / MB}MB`)
    received.count(caller)
    return file
  }
}

const UNREADABLE = '无法读取这张照片，请换一张 JPG 或 PNG'

/** A photo as a camera shows it, no larger than needed, as JPEG. */
export async function readPhoto(file: Buffer): Promise<Buffer> {
  if (!(await isPicture(file))) refuse(NOT_POSSIBLE, UNREADABLE)
  try {
    return await sharp(file, { failOn: 'truncated' })
      .rotate()
      .resize(1600, 1600, { fit: 'inside', withoutEnlargement: true })
      .flatten({ background: '#fff' })
      .toColourspace('srgb')
      .jpeg({ quality: 92 })
      .toBuffer()
  } catch {
    return refuse(NOT_POSSIBLE, UNREADABLE)
  }
}
