import { fileURLToPath } from 'node:url'
import sharp from 'sharp'
import type { Picture } from './draw'
import { palette } from './palette'
import { figure, lineIcons } from './sets'

// Many pictures are rendered side by side, each in a thread of its own.
sharp.concurrency(1)

const svg = (width: number, height: number, viewBox: string, body: string) =>
  Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="${viewBox}">${body}</svg>`,
  )

function bodyOf(drawing: { body: string } | undefined, name: string) {
  if (!drawing) throw new Error(`there is no drawing named "${name}"`)
  return drawing.body
}

// Figures are full of blur filters, whose cost grows with the whole canvas, and their masked parts come out with hard
// edges: each is drawn once, alone and large, and shrinks where it is placed.
const FIGURE = 400
const drawn = new Map<string, Promise<string>>()

function drawnFigure(name: string) {
  let image = drawn.get(name)
  if (!image) {
    image = sharp(svg(FIGURE, FIGURE, '0 0 32 32', bodyOf(figure(name), name)))
      .png({ compressionLevel: 1 })
      .toBuffer()
      .then((png) => `data:image/png;base64,${png.toString('base64')}`)
    drawn.set(name, image)
  }
  return image
}

let lettering: Promise<unknown> | undefined
/** Once a word was drawn with a font from a file, pictures can name it: also where no Chinese font is installed. */
const readFont = () =>
  (lettering ??= sharp({
    text: {
      text: '早',
      font: 'ZCOOL KuaiLe',
      fontfile: fileURLToPath(
        import.meta.resolve('@expo-google-fonts/zcool-kuaile/400Regular/ZCOOLKuaiLe_400Regular.ttf'),
      ),
    },
  }).toBuffer())

async function complete({ width, height, art }: Picture) {
  if (art.includes('ZCOOL KuaiLe')) await readFont()
  const figures = new Map<string, string>()
  for (const [, name] of art.matchAll(/"emoji:([\w-]+)"/g)) figures.set(name!, await drawnFigure(name!))
  const body = art
    .replace(/"emoji:([\w-]+)"/g, (_, name: string) => `"${figures.get(name)}"`)
    .replace(/<use href="icon:([\w-]+)"\/>/g, (_, name: string) => bodyOf(lineIcons()[name], name))
  const paints = palette.filter(({ id }) => art.includes(`url(#${id})`)).map(({ markup }) => markup)
  return svg(width, height, `0 0 ${width} ${height}`, `<defs>${paints.join('')}</defs>${body}`)
}

/** 256 colours are plenty for a figure or a room, but show as bands in a whole sky. */
export const isWide = ({ width, height }: Picture) => width * height > 850_000

/** Renders a picture in the format that the file's ending names. */
export async function render(file: string, subject: Picture | Picture[]) {
  if (Array.isArray(subject)) {
    const frames = await Promise.all(subject.map(complete))
    return sharp(frames, { join: { animated: true } })
      .gif({ delay: 80, loop: 0, colours: 64 })
      .toBuffer()
  }
  const source = await complete(subject)
  if (file.endsWith('.svg')) return source
  const image = sharp(source, { unlimited: true })
  if (file.endsWith('.jpg'))
    return image.flatten({ background: '#fff' }).jpeg({ quality: 84, mozjpeg: true }).toBuffer()
  return image
    .png(isWide(subject) ? { adaptiveFiltering: true } : { palette: true, quality: 92, effort: 7, dither: 0.6 })
    .toBuffer()
}
