import { fileURLToPath } from 'node:url'
import sharp from 'sharp'
import type { Picture } from './draw'
import { sharedGradients } from './palette'
import { findEmoji, getLineIcons } from './icon-sets'

// One thread for each picture is enough, because many pictures are rendered at the same time.
sharp.concurrency(1)

const createSvg = (width: number, height: number, viewBox: string, body: string) =>
  Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="${viewBox}">${body}</svg>`,
  )

/** Returns the SVG markup of an icon or emoji, or throws if it doesn't exist. */
function requireDrawingMarkup(drawing: { body: string } | undefined, name: string) {
  if (!drawing) throw new Error(`there is no drawing named "${name}"`)
  return drawing.body
}

/**
 * Width and height in pixels at which an emoji is rendered. It becomes an image that is scaled down in each picture.
 * Emoji contain many blur filters, which would be slow in a large picture, and their masks would get hard edges.
 */
const EMOJI_SIZE = 400
const emojiImages = new Map<string, Promise<string>>()

/** Renders an emoji once and returns it as a data URL. */
function renderEmoji(name: string) {
  let image = emojiImages.get(name)
  if (!image) {
    image = sharp(createSvg(EMOJI_SIZE, EMOJI_SIZE, '0 0 32 32', requireDrawingMarkup(findEmoji(name), name)))
      .png({ compressionLevel: 1 })
      .toBuffer()
      .then((png) => `data:image/png;base64,${png.toString('base64')}`)
    emojiImages.set(name, image)
  }
  return image
}

let fontLoading: Promise<unknown> | undefined
/**
 * Loads the font of the sticker texts, so that these also work on computers without Chinese fonts. To load a font file,
 * a text must be rendered with it once.
 */
const loadStickerFont = () =>
  (fontLoading ??= sharp({
    text: {
      text: '早',
      font: 'ZCOOL KuaiLe',
      fontfile: fileURLToPath(
        import.meta.resolve('@expo-google-fonts/zcool-kuaile/400Regular/ZCOOLKuaiLe_400Regular.ttf'),
      ),
    },
  }).toBuffer())

/** Returns the complete SVG file of a picture, with the images of its emoji, its icons and the shared gradients. */
async function buildSvg({ width, height, markup }: Picture) {
  if (markup.includes('ZCOOL KuaiLe')) await loadStickerFont()
  const emojiImagesByName = new Map<string, string>()
  for (const [, name] of markup.matchAll(/"emoji:([\w-]+)"/g)) emojiImagesByName.set(name!, await renderEmoji(name!))
  const body = markup
    .replace(/"emoji:([\w-]+)"/g, (_, name: string) => `"${emojiImagesByName.get(name)}"`)
    .replace(/<use href="icon:([\w-]+)"\/>/g, (_, name: string) => requireDrawingMarkup(getLineIcons()[name], name))
  const gradients = sharedGradients.filter(({ id }) => markup.includes(`url(#${id})`)).map(({ markup }) => markup)
  return createSvg(width, height, `0 0 ${width} ${height}`, `<defs>${gradients.join('')}</defs>${body}`)
}

/** Whether a picture is so large that 256 colours aren't enough, because a wide sky would show stripes. */
export const hasManyPixels = ({ width, height }: Picture) => width * height > 850_000

/**
 * Renders a picture in the format of the file name (`.svg`, `.jpg`, `.png`), or several pictures as an animated GIF.
 */
export async function renderPicture(fileName: string, picture: Picture | Picture[]) {
  if (Array.isArray(picture)) {
    const frames = await Promise.all(picture.map(buildSvg))
    return sharp(frames, { join: { animated: true } })
      .gif({ delay: 80, loop: 0, colours: 64 })
      .toBuffer()
  }
  const source = await buildSvg(picture)
  if (fileName.endsWith('.svg')) return source
  const image = sharp(source, { unlimited: true })
  if (fileName.endsWith('.jpg'))
    return image.flatten({ background: '#fff' }).jpeg({ quality: 84, mozjpeg: true }).toBuffer()
  return image
    .png(hasManyPixels(picture) ? { adaptiveFiltering: true } : { palette: true, quality: 92, effort: 7, dither: 0.6 })
    .toBuffer()
}
