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

const refuseDamaged = () => refuse(400, '图片打不开，可能已损坏，请换一张')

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
    if (count > MOST_PIECES) refuseDamaged()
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

/** The extensions that repeat an animation or describe its colours. */
const IN_GIF = /^(NETSCAPE2\.0|ANIMEXTS1\.0|ICCRGBG1012)$/
/** In bytes. No image header with its colour table is longer, and no other piece. */
const MAX_GIF_PIECE = 1024

async function cleanGif({ size, read, blank, cut }: Content) {
  const colourTableSize = (flags: number) => (flags & 0x80 ? 6 << (flags & 7) : 0)
  let at = 13 + colourTableSize((await read(10, 1))[0]!)
  /** True when the next byte is the length of a piece of data. An empty piece ends the data. */
  let isInData = false
  let isNeeded = true
  let isOver = false
  while (at < size && !isOver) {
    const block = await read(at, BLOCK)
    let end = 0
    while (end < BLOCK - MAX_GIF_PIECE && !isOver) {
      const first = block[end]!
      if (isInData) {
        if (!isNeeded) block.fill(0, end + 1, end + 1 + first)
        isInData = first > 0
        end += 1 + first
      } else if (first === 0x2c) {
        isInData = isNeeded = true
        end += 11 + colourTableSize(block[end + 9]!)
      } else if (first === 0x21) {
        isInData = true
        // 0xf9 marks the delay of the next frame.
        isNeeded = block[end + 1] === 0xf9 || IN_GIF.test(block.toString('latin1', end + 3, end + 14))
        end += 2
      } else {
        isOver = first === 0x3b
        // Some programs skip unknown bytes, others stop there.
        if (!isOver) block[end] = 0
        end += 1
      }
    }
    await blank(at, at + end, block.toString('latin1', 0, end))
    at += end
  }
  await cut(at)
}

/** The first and last numbers of the TIFF fields that are needed to draw a picture. Those from 50706 are for raw photos. */
const IN_TIFF = [
  [254, 268],
  [273, 284],
  [286, 304],
  [317, 559],
  [32995, 32998],
  [33421, 33422],
  [34675, 34675],
  [50674, 50674],
  [50706, 50734],
  [50736, 50739],
  [50741, 50781],
  [50829, 50834],
  [50879, 50879],
  [50931, 50932],
  [50934, 52600],
] as const
/** The fields that hold the offsets of picture data, each with the field that holds its lengths, if there is one. */
const TIFF_DATA = [[273, 279], [324, 325], [513, 514], [519], [520], [521]] as const
const SUB_DIRECTORIES = 330
const DNG_VERSION = 50706
const COLOURS = 262
const RAW_COLOURS = 32803
/** The size of a value in bytes, by the number of its type. */
const TIFF_TYPES = [1, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4, 1, 1, 8, 8, 8]

/**
 * Finds the picture and the fields that are needed to draw it, and overwrites all other bytes. Removing only known
 * fields would leave notes of camera makers, and what earlier programs have left between the fields.
 */
async function cleanTiff({ size, read, blank, cut }: Content) {
  const head = await read(0, 16)
  const isLittle = head[0] === 0x49
  /** The sizes of an offset and of the number of fields. BigTIFF has longer ones. */
  const [width, countWidth] = head[isLittle ? 2 : 3] === 43 ? [8, 8] : [4, 2]
  const fieldSize = 4 + 2 * width
  /** Reads six bytes at most, because Node.js can't read more as a number. No file is so large. */
  const numberAt = (bytes: Buffer, at: number, length: number) =>
    isLittle
      ? bytes.readUIntLE(at, Math.min(length, 6))
      : bytes.readUIntBE(at + Math.max(length - 6, 0), Math.min(length, 6))
  const tagOf = (field: Buffer) => numberAt(field, 0, 2)

  let total = 0
  function count(more: number) {
    total += more
    if (total > MOST_PLACES) refuseDamaged()
  }

  /** Returns where the values of a field are. Short ones are in the field itself, and have no offset. */
  function findValues(field: Buffer) {
    const unit = TIFF_TYPES[numberAt(field, 2, 2)] ?? 1
    const length = unit * numberAt(field, 4, width)
    return { unit, length, offset: length > width ? numberAt(field, 4 + width, width) : undefined }
  }

  async function readNumbers(field: Buffer | undefined): Promise<number[]> {
    if (!field) return []
    const { unit, length, offset } = findValues(field)
    count(length / unit)
    const bytes = offset === undefined ? field.subarray(4 + width) : await read(offset, length)
    return Array.from({ length: length / unit }, (_, index) => numberAt(bytes, index * unit, unit))
  }

  /** The start and end of each part to keep. The end is 0 if the file doesn't say it. */
  const parts = new Map([[0, 2 * width]])
  const keep = (from: number, length = 0) => parts.set(from, Math.max(parts.get(from) ?? 0, length && from + length))

  // The loop also visits the directories that it adds, each of them once.
  const directories = new Set([numberAt(head, width, width)])
  let isDng = false
  for (const at of directories) {
    const block = await read(at, BLOCK)
    const fieldCount = numberAt(block, 0, countWidth)
    const end = countWidth + fieldSize * fieldCount
    // Other programs can't read such a long directory either.
    if (!fieldCount || end + width > BLOCK) continue
    count(fieldCount)
    const fields = Array.from({ length: fieldCount }, (_, index) =>
      block.subarray(countWidth + fieldSize * index, countWidth + fieldSize * (index + 1)),
    ).filter((field) => IN_TIFF.some(([first, last]) => tagOf(field) >= first && tagOf(field) <= last))
    const find = (tag?: number) => fields.find((field) => tagOf(field) === tag)
    // Other raw photos can't be drawn without the notes of the camera's maker, which may name the place.
    isDng ||= !!find(DNG_VERSION)
    if (!isDng && (await readNumbers(find(COLOURS)))[0] === RAW_COLOURS) refuseDamaged()

    for (const { offset, length } of fields.map(findValues)) if (offset !== undefined) keep(offset, length)
    for (const [offsetTag, lengthTag] of TIFF_DATA) {
      const lengths = await readNumbers(find(lengthTag))
      for (const [index, offset] of (await readNumbers(find(offsetTag))).entries()) keep(offset, lengths[index])
    }
    const next = block.subarray(end, end + width)
    for (const offset of [...(await readNumbers(find(SUB_DIRECTORIES))), numberAt(next, 0, width)])
      if (offset) directories.add(offset)
    if (directories.size > MOST_PIECES) refuseDamaged()

    const start = Buffer.alloc(countWidth)
    if (isLittle) start.writeUInt16LE(fields.length)
    else start.writeUInt16BE(fields.length, countWidth - 2)
    const directory = Buffer.concat([start, ...fields, next])
    await blank(at, at + directory.length, directory.toString('latin1'))
    keep(at, directory.length)
  }
  if (parts.size === 1) refuseDamaged()

  const inOrder = [...parts].sort(([one], [other]) => one - other)
  let end = 0
  for (const [index, [from, to]] of inOrder.entries()) {
    // A single byte is only there because parts begin at even offsets.
    if (from > end + 1) await blank(end, from)
    end = Math.max(end, to || (inOrder[index + 1]?.[0] ?? size))
  }
  await cut(end)
}

/** How files of each kind begin. */
const KINDS = [
  [/^\xff\xd8\xff/, cleanJpeg],
  [/^\x89PNG/, cleanPng],
  [/^RIFF.{4}WEBP/s, cleanWebp],
  [/^GIF8/, cleanGif],
  [/^(II[*+]\0|MM\0[*+])/, cleanTiff],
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
