import { open } from 'node:fs/promises'
import { crc32 } from 'node:zlib'
import { refuse } from './area'

/** What is read or written at a time: films don't fit into memory. */
const BLOCK = 64 * 1024
/** No phone writes more into one file. */
const MOST_PIECES = 10_000

interface Content {
  size: number
  /** Zeros where there is nothing. */
  read: (from: number, length: number) => Promise<Buffer>
  /** Leaves zeros behind these first bytes. Answers the checksum. */
  blank: (from: number, to: number, beginning?: string) => Promise<number>
  cut: (at: number) => Promise<void>
}

const bytesOf = (number: number, width: number) =>
  Buffer.from(number.toString(16).padStart(2 * width, '0'), 'hex').toString('latin1')

const EXIF = 'Exif\0\0'
const ORIENTATION = 0x0112

/** What EXIF data says of how the photo is turned, as the beginning of EXIF data with nothing else in it. */
function turnIn(piece: Buffer): string {
  const name = piece.toString('latin1', 0, EXIF.length) === EXIF ? EXIF : ''
  const exif = piece.subarray(name.length)
  const isLittle = exif[0] === 0x49
  const short = (at: number) => (isLittle ? exif.readUInt16LE(at) : exif.readUInt16BE(at))
  try {
    const list = isLittle ? exif.readUInt32LE(4) : exif.readUInt32BE(4)
    const places = Array.from({ length: short(list) }, (_, index) => list + 2 + 12 * index)
    const found = places.find((at) => short(at) === ORIENTATION)
    return found ? `${name}MM\0*\0\0\0\b\0\x01\x01\x12\0\x03\0\0\0\x01${bytesOf(short(found + 8), 2)}` : ''
  } catch {
    // It is something else, or leads beyond its end.
    return ''
  }
}

/** Where a piece begins. Before it, and in the picture itself, there may be other bytes. */
const IN_JPEG = /\xff[\xc0-\xcf\xd8-\xfe]/
const END = 0xd9

async function cleanJpeg({ size, read, blank, cut }: Content) {
  for (let at = 2, count = 0; at < size; count++) {
    // Whoever reads the picture needs memory for each.
    if (count > MOST_PIECES) refuse(400, '图片打不开，可能已损坏，请换一张')
    const head = await read(at, 16)
    if (head.toString('latin1').search(IN_JPEG) !== 0) {
      const place = (await read(at, BLOCK)).toString('latin1').search(IN_JPEG)
      at += place < 0 ? BLOCK - 1 : place
      continue
    }
    // Behind it some phones put a film, notes of their own, or a second picture for brighter screens.
    if (head[1] === END) return cut(at + 2)
    const next = at + 2 + head.readUInt16BE(2)
    const isNeeded = head[1]! < 0xe0 || /^(JFIF|ICC_PROFILE|Adobe)\0/.test(head.toString('latin1', 4))
    if (!isNeeded) await blank(at + 4, next, turnIn(await read(at + 4, BLOCK)))
    at = next
  }
}

/** The picture itself, its colours and, if it moves, its times. */
const IN_PNG = /^([A-Z]...|tRNS|cHRM|gAMA|iCCP|sRGB|cICP|sBIT|pHYs|acTL|fcTL|fdAT)$/
const IN_WEBP = /^(VP8.|ALPH|ANIM|ANMF|ICCP)$/

async function cleanPng({ size, read, blank, cut }: Content) {
  for (let at = 8, count = 0; at < size && count < MOST_PIECES; count++) {
    const head = await read(at, 8)
    const name = head.toString('latin1', 4)
    const end = at + 8 + head.readUInt32BE(0)
    if (name === 'IEND') return cut(end + 4)
    if (!IN_PNG.test(name)) {
      const sum = await blank(at + 4, end, name === 'eXIf' ? name + turnIn(await read(at + 8, BLOCK)) : 'noNe')
      await blank(end, end + 4, bytesOf(sum, 4))
    }
    at = end + 4
  }
}

async function cleanWebp({ size, read, blank, cut }: Content) {
  const end = Math.min(size, 8 + (await read(4, 4)).readUInt32LE())
  for (let at = 12, count = 0; at < end && count < MOST_PIECES; count++) {
    const head = await read(at, 8)
    const next = at + 8 + head.readUInt32LE(4)
    if (!IN_WEBP.test(head.toString('latin1', 0, 4))) await blank(at + 8, next, turnIn(await read(at + 8, BLOCK)))
    at = next + (next % 2)
  }
  await cut(end)
}

/** What a film needs of the boxes in these boxes. */
const IN_FILM: Record<string, RegExp> = {
  '': /^(ftyp|moov|mdat|moof|mfra|sidx|styp)$/,
  moov: /^(mvhd|trak|mvex)$/,
  trak: /^(tkhd|mdia|edts|tref|tapt)$/,
}
const BOXES = /^(moov|trak|mdia|minf|stbl)$/
/** An hour of film has as many parts. */
const MOST_PLACES = 200_000

/** MP4, MOV and 3GP. Beside pictures and sound there may be a track that tells where the camera was at each moment. */
async function cleanFilm({ size, read, blank }: Content) {
  /** Where each part of a track begins, and whether it can be seen or heard. */
  const places = new Map<number, boolean>()
  let isNeeded = true
  let count = 0

  async function look(from: number, to: number, parent = ''): Promise<unknown> {
    for (let at = from; at + 8 <= to && count < MOST_PIECES; count++) {
      const head = await read(at, 16)
      const length = head.readUInt32BE(0)
      const name = head.toString('latin1', 4, 8)
      const content = at + (length === 1 ? 16 : 8)
      const next = Math.min(to, at + (length === 1 ? Number(head.readBigUInt64BE(8)) : length || size))
      if (next < content) return blank(at, to)
      if (IN_FILM[parent]?.test(name) === false) {
        await blank(at + 4, at + 8, 'free')
        await blank(content, next)
      } else if (BOXES.test(name)) {
        if (name === 'trak') isNeeded = true
        await look(content, next, name)
      } else if (name === 'hdlr' && parent === 'mdia') {
        isNeeded = /vide|soun/.test((await read(content + 8, 4)).toString('latin1'))
      } else if (/^(stco|co64)$/.test(name) && places.size < MOST_PLACES) {
        const width = name === 'stco' ? 4 : 8
        const table = await read(content, Math.min(next - content, width * MOST_PLACES))
        for (let entry = 8; entry + width <= table.length; entry += width) {
          const place = width === 4 ? table.readUInt32BE(entry) : Number(table.readBigUInt64BE(entry))
          places.set(place, isNeeded || !!places.get(place))
        }
      }
      if (!parent) places.set(next, true)
      at = next
    }
  }
  await look(0, size)
  // Else it would not be sure where each ends.
  if (places.size >= MOST_PLACES) return
  const inOrder = [...places].sort(([one], [other]) => one - other)
  for (const [index, [place, isKept]] of inOrder.entries())
    if (!isKept) await blank(place, inOrder[index + 1]?.[0] ?? size)
}

/** WebM and MKV, whose pieces say how long their own names and lengths are. */
async function cleanMatroska({ size, read, blank }: Content) {
  for (let at = 0, count = 0; at < size && count < MOST_PIECES; count++) {
    const head = await read(at, 12)
    const content = Math.clz32(head[0]!) - 23
    const width = Math.clz32(head[content]!) - 23
    if (content > 4 || width > 8) return
    const name = head.toString('hex', 0, content)
    const length = Number(BigInt(`0x${head.toString('hex', content, content + width)}`) % 2n ** BigInt(7 * width))
    const next = at + content + width + length
    // An empty piece takes its place.
    if (name === '1254c367' && next - at > 9) await blank(at, next, `\xec\x01${bytesOf(next - at - 9, 7)}`)
    at = name === '18538067' ? at + content + width : next
  }
}

/** How files of each kind begin. */
const KINDS = [
  [/^\xff\xd8\xff/, cleanJpeg],
  [/^\x89PNG/, cleanPng],
  [/^RIFF.{4}WEBP/s, cleanWebp],
  [/^.{4}(ftyp|moov|mdat|wide|free|skip)/s, cleanFilm],
  [/^.\x45\xdf\xa3/s, cleanMatroska],
] as const

/**
 * Phones write into a photo or film where it was taken, and everybody who sees it could read that. What nobody needs to
 * see it is overwritten in the file: the picture stays as it is, and turned as it is.
 */
export async function forgetPlace(path: string) {
  const file = await open(path, 'r+')
  try {
    const { size } = await file.stat()
    const content: Content = {
      size,
      read: async (from, length) => (await file.read(Buffer.alloc(length), 0, length, from)).buffer,
      async blank(from, to, beginning = '') {
        let sum = 0
        for (let at = from, end = Math.min(to, size); at < end; at += BLOCK) {
          const block = Buffer.alloc(Math.min(BLOCK, end - at))
          if (at === from) block.write(beginning, 'latin1')
          await file.write(block, 0, block.length, at)
          sum = crc32(block, sum)
        }
        return sum
      },
      cut: (at) => file.truncate(Math.min(at, size)),
    }
    const beginning = (await content.read(0, 16)).toString('latin1')
    await KINDS.find(([magic]) => magic.test(beginning))?.[1](content)
    await file.datasync()
  } finally {
    await file.close()
  }
}
