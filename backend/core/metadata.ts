import { open } from 'node:fs/promises'
import { crc32 } from 'node:zlib'
import { refuse } from './routes'

/** Number of bytes that are read or written at a time, because whole videos don't fit into memory. */
const BLOCK_SIZE = 64 * 1024
/** Maximum number of segments, chunks or boxes in one file. Files from phones have fewer. */
const MAX_PIECES = 10_000

/** Reads and changes a file at byte offsets. */
interface FileContent {
  size: number
  /** Reads `length` bytes. Beyond the end of the file they are 0. */
  readBytes: (from: number, length: number) => Promise<Buffer>
  /** Overwrites a range with `newText` and then with zeros. Returns the CRC-32 checksum of the new bytes. */
  overwriteBytes: (from: number, to: number, newText?: string) => Promise<number>
  /** Removes everything from this offset on. */
  truncateFile: (offset: number) => Promise<void>
}

const refuseDamagedPicture = () => refuse(400, '图片打不开，可能已损坏，请换一张')

/** Returns a number as big-endian bytes, in a text with one character for each byte. */
const toByteString = (number: number, length: number) =>
  Buffer.from(number.toString(16).padStart(2 * length, '0'), 'hex').toString('latin1')

const EXIF = 'Exif\0\0'
/** Number of the EXIF field that says how to rotate the photo. */
const ORIENTATION = 0x0112

/**
 * Returns the start of new EXIF data that contains only the orientation of the photo, or an empty text if there is
 * none.
 */
function extractOrientation(metadata: Buffer): string {
  const header = metadata.toString('latin1', 0, EXIF.length) === EXIF ? EXIF : ''
  const exif = metadata.subarray(header.length)
  const isLittle = exif[0] === 0x49
  const readUint16 = (at: number) => (isLittle ? exif.readUInt16LE(at) : exif.readUInt16BE(at))
  try {
    const directoryOffset = isLittle ? exif.readUInt32LE(4) : exif.readUInt32BE(4)
    const fieldOffsets = Array.from(
      { length: readUint16(directoryOffset) },
      (_, index) => directoryOffset + 2 + 12 * index,
    )
    const orientationOffset = fieldOffsets.find((at) => readUint16(at) === ORIENTATION)
    return orientationOffset
      ? `${header}MM\0*\0\0\0\b\0\x01\x01\x12\0\x03\0\0\0\x01${toByteString(readUint16(orientationOffset + 8), 2)}`
      : ''
  } catch {
    // The data is not EXIF, or it is damaged.
    return ''
  }
}

/** Finds the start of a JPEG segment. There may be other bytes before it, such as the compressed picture. */
const JPEG_MARKER = /\xff[\xc0-\xcf\xd8-\xfe]/
const JPEG_END = 0xd9

async function removeJpegMetadata({ size, readBytes, overwriteBytes, truncateFile }: FileContent) {
  for (let offset = 2, segmentCount = 0; offset < size; segmentCount++) {
    // Programs that read the picture need memory for each segment.
    if (segmentCount > MAX_PIECES) refuseDamagedPicture()
    const head = await readBytes(offset, 16)
    if (head.toString('latin1').search(JPEG_MARKER) !== 0) {
      const distance = (await readBytes(offset, BLOCK_SIZE)).toString('latin1').search(JPEG_MARKER)
      offset += distance < 0 ? BLOCK_SIZE - 1 : distance
      continue
    }
    // Some phones append a video, private data or a brighter version of the picture.
    if (head[1] === JPEG_END) return truncateFile(offset + 2)
    const nextOffset = offset + 2 + head.readUInt16BE(2)
    const isNeeded = head[1]! < 0xe0 || /^(JFIF|ICC_PROFILE|Adobe)\0/.test(head.toString('latin1', 4))
    if (!isNeeded)
      await overwriteBytes(offset + 4, nextOffset, extractOrientation(await readBytes(offset + 4, BLOCK_SIZE)))
    offset = nextOffset
  }
}

/** Chunks with the picture, its colours and the timing of an animation. All others are overwritten. */
const NEEDED_PNG_CHUNKS = /^([A-Z]...|tRNS|cHRM|gAMA|iCCP|sRGB|cICP|sBIT|pHYs|acTL|fcTL|fdAT)$/
const NEEDED_WEBP_CHUNKS = /^(VP8.|ALPH|ANIM|ANMF|ICCP)$/

async function removePngMetadata({ size, readBytes, overwriteBytes, truncateFile }: FileContent) {
  for (let offset = 8, chunkCount = 0; offset < size && chunkCount < MAX_PIECES; chunkCount++) {
    const head = await readBytes(offset, 8)
    const name = head.toString('latin1', 4)
    const end = offset + 8 + head.readUInt32BE(0)
    if (name === 'IEND') return truncateFile(end + 4)
    if (!NEEDED_PNG_CHUNKS.test(name)) {
      const checksum = await overwriteBytes(
        offset + 4,
        end,
        name === 'eXIf' ? name + extractOrientation(await readBytes(offset + 8, BLOCK_SIZE)) : 'noNe',
      )
      await overwriteBytes(end, end + 4, toByteString(checksum, 4))
    }
    offset = end + 4
  }
}

async function removeWebpMetadata({ size, readBytes, overwriteBytes, truncateFile }: FileContent) {
  const end = Math.min(size, 8 + (await readBytes(4, 4)).readUInt32LE())
  for (let offset = 12, chunkCount = 0; offset < end && chunkCount < MAX_PIECES; chunkCount++) {
    const head = await readBytes(offset, 8)
    const nextOffset = offset + 8 + head.readUInt32LE(4)
    if (!NEEDED_WEBP_CHUNKS.test(head.toString('latin1', 0, 4)))
      await overwriteBytes(offset + 8, nextOffset, extractOrientation(await readBytes(offset + 8, BLOCK_SIZE)))
    offset = nextOffset + (nextOffset % 2)
  }
  await truncateFile(end)
}

/** The boxes that are needed to play an MP4 video, by the box that contains them. All others are overwritten. */
const NEEDED_MP4_BOXES: Record<string, RegExp> = {
  '': /^(ftyp|moov|mdat|moof|mfra|sidx|styp)$/,
  moov: /^(mvhd|trak|mvex)$/,
  trak: /^(tkhd|mdia|edts|tref|tapt)$/,
}
/** Boxes that contain other boxes. */
const CONTAINER_BOXES = /^(moov|trak|mdia|minf|stbl)$/
/**
 * Maximum number of offsets that are read from one file. Offsets say where the parts of a picture or a video are. A
 * video of one hour has about as many.
 */
const MAX_OFFSETS = 200_000

/**
 * Handles MP4, MOV and 3GP files. Apart from pictures and sound they may contain a track with the position of the
 * camera at each moment.
 */
async function removeMp4Metadata({ size, readBytes, overwriteBytes }: FileContent) {
  /** The offset of each part of a track, and whether it contains pictures or sound. */
  const neededByOffset = new Map<number, boolean>()
  let isNeeded = true
  let boxCount = 0

  /** Overwrites the boxes that aren't needed, and collects the offsets of the tracks in `neededByOffset`. */
  async function overwriteUnneededBoxes(from: number, to: number, parent = ''): Promise<unknown> {
    for (let offset = from; offset + 8 <= to && boxCount < MAX_PIECES; boxCount++) {
      const head = await readBytes(offset, 16)
      const length = head.readUInt32BE(0)
      const name = head.toString('latin1', 4, 8)
      const content = offset + (length === 1 ? 16 : 8)
      const nextOffset = Math.min(to, offset + (length === 1 ? Number(head.readBigUInt64BE(8)) : length || size))
      if (nextOffset < content) return overwriteBytes(offset, to)
      if (NEEDED_MP4_BOXES[parent]?.test(name) === false) {
        await overwriteBytes(offset + 4, offset + 8, 'free')
        await overwriteBytes(content, nextOffset)
      } else if (CONTAINER_BOXES.test(name)) {
        if (name === 'trak') isNeeded = true
        await overwriteUnneededBoxes(content, nextOffset, name)
      } else if (name === 'hdlr' && parent === 'mdia') {
        isNeeded = /vide|soun/.test((await readBytes(content + 8, 4)).toString('latin1'))
      } else if (/^(stco|co64)$/.test(name) && neededByOffset.size < MAX_OFFSETS) {
        const width = name === 'stco' ? 4 : 8
        const table = await readBytes(content, Math.min(nextOffset - content, width * MAX_OFFSETS))
        for (let entry = 8; entry + width <= table.length; entry += width) {
          const chunkOffset = width === 4 ? table.readUInt32BE(entry) : Number(table.readBigUInt64BE(entry))
          neededByOffset.set(chunkOffset, isNeeded || !!neededByOffset.get(chunkOffset))
        }
      }
      if (!parent) neededByOffset.set(nextOffset, true)
      offset = nextOffset
    }
  }
  await overwriteUnneededBoxes(0, size)
  // The list of offsets is incomplete. There could be a needed part between an unneeded one and the next known offset,
  // so nothing more is overwritten.
  if (neededByOffset.size >= MAX_OFFSETS) return
  const inOrder = [...neededByOffset].sort(([first], [second]) => first - second)
  for (const [index, [chunkOffset, isChunkNeeded]] of inOrder.entries())
    if (!isChunkNeeded) await overwriteBytes(chunkOffset, inOrder[index + 1]?.[0] ?? size)
}

/** Handles WebM and MKV files. In these formats the first bits of an id or a size say how long it is. */
async function removeMatroskaMetadata({ size, readBytes, overwriteBytes }: FileContent) {
  for (let offset = 0, elementCount = 0; offset < size && elementCount < MAX_PIECES; elementCount++) {
    const head = await readBytes(offset, 12)
    const idLength = Math.clz32(head[0]!) - 23
    const sizeLength = Math.clz32(head[idLength]!) - 23
    if (idLength > 4 || sizeLength > 8) return
    const name = head.toString('hex', 0, idLength)
    const length = Number(
      BigInt(`0x${head.toString('hex', idLength, idLength + sizeLength)}`) % 2n ** BigInt(7 * sizeLength),
    )
    const nextOffset = offset + idLength + sizeLength + length
    // Replaces the tags with an empty element of the same size.
    if (name === '1254c367' && nextOffset - offset > 9)
      await overwriteBytes(offset, nextOffset, `\xec\x01${toByteString(nextOffset - offset - 9, 7)}`)
    offset = name === '18538067' ? offset + idLength + sizeLength : nextOffset
  }
}

/** GIF extensions that repeat an animation or describe its colours. All others are overwritten. */
const NEEDED_GIF_EXTENSIONS = /^(NETSCAPE2\.0|ANIMEXTS1\.0|ICCRGBG1012)$/
/** Maximum size of a part of a GIF file in bytes. The longest is an image header with its colour table. */
const MAX_GIF_BLOCK = 1024

async function removeGifMetadata({ size, readBytes, overwriteBytes, truncateFile }: FileContent) {
  const getColourTableSize = (flags: number) => (flags & 0x80 ? 6 << (flags & 7) : 0)
  let at = 13 + getColourTableSize((await readBytes(10, 1))[0]!)
  /** True when the next byte is the length of a data block. An empty block ends the data. */
  let isInData = false
  let isNeeded = true
  let isOver = false
  while (at < size && !isOver) {
    const block = await readBytes(at, BLOCK_SIZE)
    let end = 0
    while (end < BLOCK_SIZE - MAX_GIF_BLOCK && !isOver) {
      const first = block[end]!
      if (isInData) {
        if (!isNeeded) block.fill(0, end + 1, end + 1 + first)
        isInData = first > 0
        end += 1 + first
      } else if (first === 0x2c) {
        isInData = isNeeded = true
        end += 11 + getColourTableSize(block[end + 9]!)
      } else if (first === 0x21) {
        isInData = true
        // Extension 0xf9 contains the delay of the next frame.
        isNeeded = block[end + 1] === 0xf9 || NEEDED_GIF_EXTENSIONS.test(block.toString('latin1', end + 3, end + 14))
        end += 2
      } else {
        isOver = first === 0x3b
        // Removes an unknown byte, because some programs skip it and others stop there.
        if (!isOver) block[end] = 0
        end += 1
      }
    }
    await overwriteBytes(at, at + end, block.toString('latin1', 0, end))
    at += end
  }
  await truncateFile(at)
}

/** Ranges of the TIFF fields that are needed to draw a picture. Those from 50706 on are for raw photos. */
const NEEDED_TIFF_TAGS = [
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
/** TIFF fields with the offsets of picture data. The second number is the field with the lengths, if there is one. */
const TIFF_DATA = [[273, 279], [324, 325], [513, 514], [519], [520], [521]] as const
const SUB_DIRECTORIES = 330
const DNG_VERSION = 50706
const COLOURS = 262
const RAW_COLOURS = 32803
/** Size of a value in bytes, by the number of its TIFF type. */
const TIFF_TYPES = [1, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4, 1, 1, 8, 8, 8]

/**
 * Finds the picture and the fields that are needed to draw it, and overwrites all other bytes. It would not be enough
 * to remove known fields, because private fields of camera makers and unused space between the fields would remain.
 */
async function removeTiffMetadata({ size, readBytes, overwriteBytes, truncateFile }: FileContent) {
  const head = await readBytes(0, 16)
  const isLittle = head[0] === 0x49
  /**
   * Number of bytes of an offset, and of the field that counts the directory entries. BigTIFF files use longer ones.
   */
  const [width, countWidth] = head[isLittle ? 2 : 3] === 43 ? [8, 8] : [4, 2]
  const fieldSize = 4 + 2 * width
  /** Reads at most six bytes, because Node.js can't read longer numbers. Offsets are never that large. */
  const readNumber = (bytes: Buffer, at: number, length: number) =>
    isLittle
      ? bytes.readUIntLE(at, Math.min(length, 6))
      : bytes.readUIntBE(at + Math.max(length - 6, 0), Math.min(length, 6))
  const readTag = (field: Buffer) => readNumber(field, 0, 2)

  let total = 0
  function addToValueCount(additionalCount: number) {
    total += additionalCount
    if (total > MAX_OFFSETS) refuseDamagedPicture()
  }

  /**
   * Returns the offset and the length of the values of a field. Short values are in the field itself and have no
   * offset.
   */
  function getValueLocation(field: Buffer) {
    const unit = TIFF_TYPES[readNumber(field, 2, 2)] ?? 1
    const length = unit * readNumber(field, 4, width)
    return { unit, length, offset: length > width ? readNumber(field, 4 + width, width) : undefined }
  }

  async function readFieldNumbers(field: Buffer | undefined): Promise<number[]> {
    if (!field) return []
    const { unit, length, offset } = getValueLocation(field)
    addToValueCount(length / unit)
    const bytes = offset === undefined ? field.subarray(4 + width) : await readBytes(offset, length)
    return Array.from({ length: length / unit }, (_, index) => readNumber(bytes, index * unit, unit))
  }

  /** The start and end offsets of the parts to keep. The end is 0 if the file doesn't say where the part ends. */
  const parts = new Map([[0, 2 * width]])
  const keepBytes = (from: number, length = 0) =>
    parts.set(from, Math.max(parts.get(from) ?? 0, length && from + length))

  // A TIFF directory is a list of fields that describe one picture. The loop adds the directories that it finds to this
  // set, so that it visits each of them once.
  const directories = new Set([readNumber(head, width, width)])
  let isDng = false
  for (const at of directories) {
    const block = await readBytes(at, BLOCK_SIZE)
    const fieldCount = readNumber(block, 0, countWidth)
    const end = countWidth + fieldSize * fieldCount
    // Skips a directory that is too long, because other programs can't read it either.
    if (!fieldCount || end + width > BLOCK_SIZE) continue
    addToValueCount(fieldCount)
    const fields = Array.from({ length: fieldCount }, (_, index) =>
      block.subarray(countWidth + fieldSize * index, countWidth + fieldSize * (index + 1)),
    ).filter((field) => NEEDED_TIFF_TAGS.some(([first, last]) => readTag(field) >= first && readTag(field) <= last))
    const findField = (tag?: number) => fields.find((field) => readTag(field) === tag)
    // Other raw photos are refused, because they can't be drawn without private data of the camera maker, which may
    // contain the place.
    isDng ||= !!findField(DNG_VERSION)
    if (!isDng && (await readFieldNumbers(findField(COLOURS)))[0] === RAW_COLOURS) refuseDamagedPicture()

    for (const { offset, length } of fields.map(getValueLocation)) if (offset !== undefined) keepBytes(offset, length)
    for (const [offsetTag, lengthTag] of TIFF_DATA) {
      const lengths = await readFieldNumbers(findField(lengthTag))
      for (const [index, offset] of (await readFieldNumbers(findField(offsetTag))).entries())
        keepBytes(offset, lengths[index])
    }
    const next = block.subarray(end, end + width)
    for (const offset of [...(await readFieldNumbers(findField(SUB_DIRECTORIES))), readNumber(next, 0, width)])
      if (offset) directories.add(offset)
    if (directories.size > MAX_PIECES) refuseDamagedPicture()

    const start = Buffer.alloc(countWidth)
    if (isLittle) start.writeUInt16LE(fields.length)
    else start.writeUInt16BE(fields.length, countWidth - 2)
    const directory = Buffer.concat([start, ...fields, next])
    await overwriteBytes(at, at + directory.length, directory.toString('latin1'))
    keepBytes(at, directory.length)
  }
  if (parts.size === 1) refuseDamagedPicture()

  const inOrder = [...parts].sort(([first], [second]) => first - second)
  let end = 0
  for (const [index, [from, to]] of inOrder.entries()) {
    // Overwrites the gap between two parts. A gap of one byte is only padding, because parts begin at even offsets.
    if (from > end + 1) await overwriteBytes(end, from)
    end = Math.max(end, to || (inOrder[index + 1]?.[0] ?? size))
  }
  await truncateFile(end)
}

/** The function for each file format, found by the first bytes of the file. */
const METADATA_REMOVERS = [
  [/^\xff\xd8\xff/, removeJpegMetadata],
  [/^\x89PNG/, removePngMetadata],
  [/^RIFF.{4}WEBP/s, removeWebpMetadata],
  [/^GIF8/, removeGifMetadata],
  [/^(II[*+]\0|MM\0[*+])/, removeTiffMetadata],
  [/^.{4}(ftyp|moov|mdat|wide|free|skip)/s, removeMp4Metadata],
  [/^.\x45\xdf\xa3/s, removeMatroskaMetadata],
] as const

/**
 * Removes the metadata of a photo or video. Phones save in it where the picture was taken, and everybody who can see
 * the picture could read that. The picture, its colours and its orientation don't change.
 */
export async function removeMetadata(path: string) {
  const file = await open(path, 'r+')
  try {
    const { size } = await file.stat()
    const content: FileContent = {
      size,
      readBytes: async (from, length) => (await file.read(Buffer.alloc(length), 0, length, from)).buffer,
      async overwriteBytes(from, to, newText = '') {
        let checksum = 0
        for (let at = from, end = Math.min(to, size); at < end; at += BLOCK_SIZE) {
          const block = Buffer.alloc(Math.min(BLOCK_SIZE, end - at))
          if (at === from) block.write(newText, 'latin1')
          await file.write(block, 0, block.length, at)
          checksum = crc32(block, checksum)
        }
        return checksum
      },
      truncateFile: (offset) => file.truncate(Math.min(offset, size)),
    }
    const beginning = (await content.readBytes(0, 16)).toString('latin1')
    await METADATA_REMOVERS.find(([magic]) => magic.test(beginning))?.[1](content)
    await file.datasync()
  } finally {
    await file.close()
  }
}
