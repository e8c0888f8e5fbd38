import type { FastifyRequest } from 'fastify'
import sharp from '../core/pictures'
import { NOT_POSSIBLE, refuse } from '../core/area'

const MB = 1024 * 1024

/** The photo that a call has sent: as a camera shows it, no larger than needed, as JPEG. */
export async function receivePhoto(request: FastifyRequest, largest = 50 * MB): Promise<Buffer> {
  // One byte more, or a file of exactly that size would count as cut off.
  const part = await request.file({ limits: { fileSize: largest + 1 }, throwFileSizeLimit: false })
  if (!part) return refuse(NOT_POSSIBLE, '请先选择照片')
  const file = await part.toBuffer()
  if (file.length > largest) refuse(NOT_POSSIBLE, `图片大小不能超过 ${largest / MB}MB`)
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
