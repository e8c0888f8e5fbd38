import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { removeMetadata } from './metadata'

const folder = mkdtempSync(join(tmpdir(), 'hidden-data-'))
afterAll(() => rmSync(folder, { recursive: true }))

const PLACE = 'by the old bridge'

async function clean(file: Buffer): Promise<Buffer> {
  const path = join(folder, 'file')
  writeFileSync(path, file)
  await removeMetadata(path)
  return readFileSync(path)
}

const WIDTH = 9
const HEIGHT = 5

/**
 * Creates a TIFF file with two pages and a preview. It contains the place in each type of field and between the fields.
 */
function makeTiff(isLittle: boolean, isBig: boolean): Buffer {
  const width = isBig ? 8 : 4
  const number = (value: number, size: number) => {
    const bytes = Buffer.alloc(size)
    if (isLittle) bytes.writeUIntLE(value, 0, Math.min(size, 4))
    else bytes.writeUIntBE(value, Math.max(size - 4, 0), Math.min(size, 4))
    return bytes
  }
  let file = Buffer.alloc(2 * width)
  function add(content: string | Buffer) {
    const at = file.length
    file = Buffer.concat([file, Buffer.from(content), Buffer.alloc(content.length % 2)])
    return at
  }
  function addDirectory(fields: Record<number, number | string>, next = 0) {
    const entries = Object.entries(fields).flatMap(([tag, value]) =>
      typeof value === 'string'
        ? [number(Number(tag), 2), number(2, 2), number(value.length + 1, width), number(add(`${value}\0`), width)]
        : [number(Number(tag), 2), number(4, 2), number(1, width), number(value, 4), Buffer.alloc(width - 4)],
    )
    return add(Buffer.concat([number(Object.keys(fields).length, isBig ? 8 : 2), ...entries, number(next, width)]))
  }
  function addPicture(first: number, more: Record<number, number | string>, next?: number) {
    const pixels = add(Buffer.from(Array.from({ length: WIDTH * HEIGHT }, (_, index) => first + index)))
    const size = { 256: WIDTH, 257: HEIGHT, 258: 8, 259: 1, 262: 1, 277: 1, 278: HEIGHT, 279: WIDTH * HEIGHT }
    return addDirectory({ ...size, 273: pixels, 274: 6, ...more }, next)
  }

  const gps = addDirectory({ 18: PLACE })
  const exif = addDirectory({ 34853: gps, 37500: PLACE, 37510: PLACE })
  const preview = addPicture(150, { 270: PLACE })
  add(PLACE)
  const second = addPicture(100, { 700: PLACE })
  const texts = Object.fromEntries([270, 700, 33723, 34377, 65000].map((tag) => [tag, PLACE]))
  const first = addPicture(50, { ...texts, 330: preview, 34665: exif, 34853: gps }, second)
  add(PLACE)
  file.write(isLittle ? 'II' : 'MM')
  number(isBig ? 43 : 42, 2).copy(file, 2)
  if (isBig) number(8, 2).copy(file, 4)
  number(first, width).copy(file, width)
  return file
}

/** Returns everything that affects how a picture looks. */
async function look(file: Buffer, options = {}) {
  const { orientation, icc, pages, delay, loop } = await sharp(file, options).metadata()
  return { orientation, icc, pages, delay, loop, pixels: await sharp(file, options).raw().toBuffer() }
}

const photo = sharp(Buffer.from(Array.from({ length: 3e4 }, (_, index) => index >> 4)), {
  raw: { width: 100, height: 100, channels: 3 },
})
  .withMetadata({ orientation: 6 })
  .withIccProfile('p3')
  .withXmp(`<x:xmpmeta xmlns:x="adobe:ns:meta/">${PLACE}</x:xmpmeta>`)

test.each([
  ['little-endian', makeTiff(true, false)],
  ['big-endian', makeTiff(false, false)],
  ['little-endian BigTIFF', makeTiff(true, true)],
  ['big-endian BigTIFF', makeTiff(false, true)],
  ['compressed, in strips', await photo.clone().tiff({ compression: 'lzw' }).toBuffer()],
  ['in tiles', await photo.clone().tiff({ compression: 'jpeg', tile: true, tileWidth: 64, tileHeight: 64 }).toBuffer()],
])('removes the place from a TIFF without changing how it looks: %s', async (kind, before) => {
  const after = await clean(before)
  expect([before.includes(PLACE), after.includes(PLACE)]).toEqual([true, false])
  const isHandmade = kind.includes('endian')
  for (const options of isHandmade ? [{ pages: -1 }, { subifd: 0 }] : [{}])
    expect(await look(after, options)).toEqual(await look(before, options))
  expect((await look(after)).orientation).toBe(6)
})

test('removes the place from a GIF but keeps its frames, delays and repetitions', async () => {
  const pixels = Buffer.from(Array.from({ length: 100 * 300 * 3 }, (_, index) => (index * index) >> 7))
  const animation = await sharp(pixels, { raw: { width: 100, height: 300, channels: 3, pageHeight: 100 } })
    .gif({ delay: [50, 100, 150], loop: 3 })
    .toBuffer()
  // XMP text in a GIF is not divided into data blocks. A reader takes each letter for the length of a block and jumps
  // into these bytes, which always lead it to the end.
  const end = Buffer.from([1, ...Array.from({ length: 256 }, (_, index) => 255 - index), 0])
  const xmp = Buffer.concat([Buffer.from(`!\xff\x0bXMP DataXMP${PLACE.repeat(20_000)}`, 'latin1'), end])
  const comment = Buffer.from(`!\xfe\x11${PLACE}\0`, 'latin1')
  const start = 13 + (animation[10]! & 128 && 6 << (animation[10]! & 7))
  const notes = Buffer.concat([comment, xmp, comment])
  const before = Buffer.concat([
    animation.subarray(0, start),
    notes,
    animation.subarray(start, -1),
    notes,
    Buffer.from(`;${PLACE}`),
  ])

  const after = await clean(before)
  expect(after.includes(PLACE)).toBe(false)
  expect(await look(after, { pages: -1 })).toEqual(await look(animation, { pages: -1 }))
  expect(await look(after, { pages: -1 })).toMatchObject({ pages: 3, delay: [50, 100, 150], loop: 3 })
  expect(await clean(animation)).toEqual(animation)
})

/** Returns a TIFF file with the given directories, which are written as hexadecimal digits. */
const tiffWith = (directories: string) => Buffer.from(`49492a0008000000${directories}`.replaceAll(' ', ''), 'hex')
const chain = Array.from({ length: 20_000 }, (_, index) => {
  const next = Buffer.alloc(4)
  next.writeUInt32LE(8 + 18 * (index + 1))
  return `0100 0001 0400 01000000 09000000 ${next.toString('hex')}`
})

test.each([
  ['a directory that refers to itself', tiffWith('0100 0001 0400 01000000 09000000 08000000'), true],
  [
    "a GIF comment that doesn't end",
    Buffer.concat([Buffer.from('GIF89a\0\0\0\0\0\0\0!\xfe', 'latin1'), Buffer.alloc(1e6, 1)]),
    true,
  ],
  ['a directory beyond the end of the file', Buffer.from('49492a00f0ffffff', 'hex'), false],
  ['a picture in four billion parts', tiffWith('0100 1101 0400 ffffffff 08000000 00000000'), false],
  ['thousands of directories', tiffWith(chain.join('')), false],
  [
    'a raw photo in the open DNG format',
    tiffWith('0200 0601 0300 01000000 23800000 12c6 0100 04000000 01040000 00000000'),
    true,
  ],
  [
    'a raw photo that needs private data of the camera maker',
    tiffWith('0100 0601 0300 01000000 23800000 00000000'),
    false,
  ],
])('cleans or refuses unusual and malicious files: %s', async (_, file, isAccepted) => {
  const result = clean(file).then(
    () => true,
    (error) => error.message,
  )
  expect(await result).toEqual(isAccepted || expect.stringContaining('图片打不开'))
})
