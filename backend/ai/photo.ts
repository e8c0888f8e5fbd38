import type { FastifyRequest } from 'fastify'
import sharp from '../core/pictures'
import { NOT_POSSIBLE, refuse } from '../core/area'
import { callerOf } from '../core/door'

const MB = 1024 * 1024
/** Photos that one caller may send at the same time. Not one: a phone that lost its network tries again at once. */
const MOST_AT_ONCE = 3
/** Who sends a photo just now, each as often as they do. */
const senders: string[] = []

/** The file that a call brings, as it came. It is held in memory, and the sender decides how long that takes. */
export async function receivePhoto(request: FastifyRequest, largest = 50 * MB): Promise<Buffer> {
  const sender = callerOf(request)
  if (senders.filter((one) => one === sender).length >= MOST_AT_ONCE)
    refuse(NOT_POSSIBLE, '之前的照片还在上传，请稍后再试')
  senders.push(sender)
  try {
    // One byte more, or a file of exactly that size would count as cut off.
    const part = await request.file({ limits: { fileSize: largest + 1 }, throwFileSizeLimit: false })
    const file = (await part?.toBuffer()) ?? refuse(NOT_POSSIBLE, '请先选择照片')
    return file.length > largest ? refuse(NOT_POSSIBLE, `图片大小不能超过 ${largest / MB}MB`) : file
  } finally {
    senders.splice(senders.indexOf(sender), 1)
  }
}

/** A photo as a camera shows it, no larger than needed, as JPEG. */
export async function readPhoto(file: Buffer): Promise<Buffer> {
  try {
    return await sharp(file, { failOn: 'truncated' })
      .rotate()
      .resize(1600, 1600, { fit: 'inside', withoutEnlargement: true })
      .flatten({ background: '#fff' })
      .toColourspace('srgb')
      .jpeg({ quality: 92 })
      .toBuffer()
  } catch {
    return refuse(NOT_POSSIBLE, '无法读取这张照片，请换一张 JPG 或 PNG')
  }
}
