import { open } from 'node:fs/promises'
import { crc32 } from 'node:zlib'

/** Photos and films consist of pieces, each with a name. */
interface Piece {
  name: string
  /** Where its content lies. */
  from: number
  to: number
  /** Where the next piece begins. */
  next: number
}

interface Kind {
  /** How such files begin. */
  magic: RegExp
  /** Where the first piece does. */
  first: number
  /** What the first 16 bytes of a piece say. Nothing where the picture itself begins, or behind it. */
  read: (head: Buffer, at: number) => Piece | undefined
}

const JPEG: Kind = {
  magic: /^\xff\xd8\xff/,
  first: 2,
  read(head, at) {
    if (head[0] !== 0xff || head[1] === 0xda) return undefined
    const to = at + 2 + head.readUInt16BE(2)
    return { name: head.toString('hex', 0, 2), from: at + 4, to, next: to }
  },
}
/** A checksum follows each piece. */
const PNG: Kind = {
  magic: /^\x89PNG/,
  first: 8,
  read(head, at) {
    const name = head.toString('latin1', 4, 8)
    const to = at + 8 + head.readUInt32BE(0)
    return name === 'IEND' ? undefined : { name, from: at + 8, to, next: to + 4 }
  },
}
const WEBP: Kind = {
  magic: /^RIFF.{4}WEBP/s,
  first: 12,
  read(head, at) {
    const to = at + 8 + head.readUInt32LE(4)
    return { name: head.toString('latin1', 0, 4), from: at + 8, to, next: to + (to % 2) }
  },
}
/** MP4 and MOV. What `moov` holds is looked at like what follows it. */
const FILM: Kind = {
  magic: /^.{4}(ftyp|moov|mdat|wide|free|skip)/s,
  first: 0,
  read(head, at) {
    const name = head.toString('latin1', 4, 8)
    const size = head.readUInt32BE(0)
    const to = at + (size === 1 ? Number(head.readBigUInt64BE(8)) : size || Infinity)
    return { name, from: at + 8, to, next: name === 'moov' ? at + 8 : to }
  },
}

/** Pieces that may tell a place, with the name under which those can be empty that can't be so under their own. */
const TELLING: Record<string, string> = {
  ffe1: '',
  ffed: '',
  eXIf: 'eXIf',
  tEXt: 'noNe',
  zTXt: 'noNe',
  iTXt: 'noNe',
  EXIF: '',
  'XMP ': '',
  udta: 'free',
  meta: 'free',
}
/** No phone writes more pieces, or longer ones about a picture. */
const MOST_PIECES = 10_000
const LONGEST = 2 ** 24

const EXIF = 'Exif\0\0'
const ORIENTATION = 0x0112
/** EXIF data with nothing but an orientation, whose value is at `TURN`. */
const BARE = Buffer.from('4d4d002a00000008000101120003000000010001000000000000', 'hex')
const TURN = 19

/** How a photo is turned by its EXIF data, from 1 to 8. */
function turnIn(exif: Buffer): number {
  const isLittle = exif[0] === 0x49
  const short = (at: number) => (isLittle ? exif.readUInt16LE(at) : exif.readUInt16BE(at))
  try {
    const list = isLittle ? exif.readUInt32LE(4) : exif.readUInt32BE(4)
    const places = Array.from({ length: short(list) }, (_, index) => list + 2 + 12 * index)
    const found = places.find((at) => short(at) === ORIENTATION)
    return (found && short(found + 8)) || 1
  } catch {
    return 1
  }
}

/** Of what a piece tells only how the photo is turned, in the same length. */
function bare(content: Buffer): Buffer {
  const left = Buffer.alloc(content.length)
  const start = content.toString('latin1', 0, EXIF.length) === EXIF ? EXIF.length : 0
  if (!/^(II\*\0|MM\0\*)/.test(content.toString('latin1', start, start + 4))) return left
  content.copy(left, 0, 0, start)
  BARE.copy(left, start)
  left[start + TURN] = turnIn(content.subarray(start))
  return left
}

function checksumOf(piece: Buffer) {
  const sum = Buffer.alloc(4)
  sum.writeUInt32BE(crc32(piece))
  return sum
}

/**
 * Phones write into a photo or film where it was taken, and everybody who sees it could read that. It is overwritten in
 * the file: the picture stays as it is, and turned as it is.
 */
export async function forgetPlace(path: string) {
  const file = await open(path, 'r+')
  try {
    const { size } = await file.stat()
    const read = async (from: number, length: number) => (await file.read(Buffer.alloc(length), 0, length, from)).buffer
    const beginning = (await read(0, 16)).toString('latin1')
    const kind = [JPEG, PNG, WEBP, FILM].find(({ magic }) => magic.test(beginning))
    let isFilm = false
    let isChanged = false
    for (let at = kind?.first ?? size, count = 0; at + 8 < size && count < MOST_PIECES; count++) {
      const piece = kind!.read(await read(at, 16), at)
      if (!piece) break
      const { name, from, to, next } = piece
      isFilm ||= name === 'moov'
      const newName = TELLING[name]
      const isWhole = from < to && to <= size && to - from <= LONGEST
      // Of some pictures everything is in a `meta`.
      if (newName !== undefined && isWhole && (isFilm || name !== 'meta')) {
        const left = Buffer.concat([Buffer.from(newName), bare(await read(from, to - from))])
        await file.write(left, 0, left.length, from - newName.length)
        if (kind === PNG) await file.write(checksumOf(left), 0, 4, to)
        isChanged = true
      }
      at = next
    }
    if (isChanged) await file.datasync()
  } finally {
    await file.close()
  }
}
