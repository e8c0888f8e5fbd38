import { findEmojiPicture } from '../../components/emoji-picture'
import { splitCharacters } from '../../data/general/characters'
import type { DimensionItem, PersonalityResult } from './personality'

/** px of the picture. */
export const posterWidth = 750
export const posterHeight = 1320

export interface Poster extends Pick<PersonalityResult, 'petName' | 'petIcon' | 'nickname' | 'reason'> {
  items: DimensionItem[]
}

/** Without a family the canvas ignores the size as well. */
const FAMILY =
  "-apple-system, 'PingFang SC', 'HarmonyOS Sans SC', MiSans, Roboto, 'Noto Sans SC', 'Noto Sans CJK SC', sans-serif"
const LEVEL_COLOURS = { high: '#3dbb68', low: '#ff5d66', medium: '#f59e0b' }
const MOST_DIMENSIONS = 15

/** All of whom the author's note speaks. */
const FRIENDS = ['🐇', '🐈', '🦜', '🦦', '🐕', '🦔', '🐢']
/** Beside the animal, where there is room: x, y, how far it is turned, and a colour. */
const CONFETTI = [
  [196, 152, 24, '#06b6d4'],
  [232, 206, -30, '#ff5d66'],
  [158, 214, 50, '#f59e0b'],
  [262, 142, 70, '#3dbb68'],
  [112, 168, -16, '#ff5d66'],
  [554, 152, -24, '#f59e0b'],
  [518, 206, 30, '#3dbb68'],
  [592, 214, -50, '#06b6d4'],
  [488, 142, -70, '#ff5d66'],
  [638, 168, 16, '#3dbb68'],
] as const

type Canvas = CanvasRenderingContext2D
type Figures = Map<string, HTMLImageElement>

interface Lettering {
  size: number
  colour: string
  align?: 'left' | 'center' | 'right'
  weight?: number
}

/** The pictures of all emoji in these texts. One that does not come is drawn by the phone. */
async function loadFigures(texts: string[]): Promise<Figures> {
  const figures: Figures = new Map()
  const emoji = new Set(texts.flatMap(splitCharacters))
  await Promise.all(
    [...emoji].map(async (one) => {
      const image = new Image()
      const address = findEmojiPicture(one)
      if (!address) return
      image.src = address
      await image.decode().then(
        () => figures.set(one, image),
        () => {},
      )
    }),
  )
  return figures
}

export function drawRoundRect(c: Canvas, x: number, y: number, w: number, h: number, r: number, fill: string) {
  c.fillStyle = fill
  c.beginPath()
  c.moveTo(x + r, y)
  c.lineTo(x + w - r, y)
  c.quadraticCurveTo(x + w, y, x + w, y + r)
  c.lineTo(x + w, y + h - r)
  c.quadraticCurveTo(x + w, y + h, x + w - r, y + h)
  c.lineTo(x + r, y + h)
  c.quadraticCurveTo(x, y + h, x, y + h - r)
  c.lineTo(x, y + r)
  c.quadraticCurveTo(x, y, x + r, y)
  c.fill()
}

/** Cuts a text into lines; the last one ends with "…" when there is more. */
export function wrapText(text: string, maxWidth: number, maxLines: number, widthOf: (line: string) => number) {
  const characters = splitCharacters(text)
  const lines: string[][] = [[]]
  for (const character of characters) {
    const line = lines.at(-1)!
    if (!line.length || widthOf([...line, character].join('')) <= maxWidth) line.push(character)
    else if (lines.length < maxLines) lines.push([character])
    else {
      line.splice(-1, 1, '…')
      break
    }
  }
  return lines.map((line) => line.join(''))
}

/** Draws the whole picture anew, in the colours of the result's own page. */
export async function drawPoster(canvas: HTMLCanvasElement, { petIcon, petName, nickname, reason, items }: Poster) {
  const figures = await loadFigures([petIcon, petName, nickname, reason, '🎉📊🌟', ...FRIENDS])
  const c = canvas.getContext('2d')!
  c.imageSmoothingQuality = 'high'

  /** Letters on their baseline; emoji a little larger. */
  function write(text: string, x: number, y: number, { size, colour, align = 'center', weight = 400 }: Lettering) {
    c.font = `${weight} ${size}px ${FAMILY}`
    c.fillStyle = colour
    c.textAlign = 'left'
    const parts: string[] = []
    for (const character of splitCharacters(text)) {
      const isApart = figures.has(character) || figures.has(parts.at(-1) ?? '') || !parts.length
      if (isApart) parts.push(character)
      else parts.push(parts.pop() + character)
    }
    const widths = parts.map((part) => (figures.has(part) ? size * 1.2 : c.measureText(part).width))
    const width = widths.reduce((sum, one) => sum + one, 0)
    let at = x - { left: 0, center: width / 2, right: width }[align]
    parts.forEach((part, place) => {
      const figure = figures.get(part)
      if (figure) c.drawImage(figure, at, y - size * 1.02, size * 1.2, size * 1.2)
      else c.fillText(part, at, y)
      at += widths[place]!
    })
  }

  interface Box {
    width: number
    lineHeight: number
    lines: number
  }
  function drawWrappedText(text: string, x: number, y: number, { width, lineHeight, lines }: Box, how: Lettering) {
    c.font = `${how.size}px ${FAMILY}`
    wrapText(text, width, lines, (line) => c.measureText(line).width).forEach((line, place) =>
      write(line, x, y + place * lineHeight, { ...how, align: 'left' }),
    )
  }

  c.fillStyle = '#ddf1de'
  c.fillRect(0, 0, posterWidth, posterHeight)
  drawRoundRect(c, 36, 36, 678, 1248, 28, '#ffffff')
  for (const [x, y, turn, colour] of CONFETTI) {
    c.save()
    c.translate(x, y)
    c.rotate((turn * Math.PI) / 180)
    drawRoundRect(c, -9, -4, 18, 8, 4, colour)
    c.restore()
  }

  write('🎉 恭喜你解锁专属宠物', 375, 98, { size: 28, colour: '#1f2937', weight: 700 })
  const portrait = figures.get(petIcon)
  if (portrait) c.drawImage(portrait, 317, 108, 116, 116)
  else write(petIcon, 375, 190, { size: 78, colour: '#1f2937' })
  write('你的主类型', 375, 250, { size: 22, colour: '#8b8fa3' })
  const band = c.createLinearGradient(48, 0, 702, 0)
  band.addColorStop(0, '#2f8442')
  band.addColorStop(1, '#24703a')
  c.fillStyle = band
  c.fillRect(48, 274, 654, 58)
  write(petName, 375, 318, { size: 40, colour: '#ffffff', weight: 700 })
  drawRoundRect(c, 255, 344, 240, 42, 21, '#e4f4e6')
  write(nickname, 375, 372, { size: 20, colour: '#2a7837', weight: 700 })
  drawRoundRect(c, 48, 420, 654, 122, 14, '#eff4ee')
  drawWrappedText(reason, 70, 454, { width: 610, lineHeight: 28, lines: 3 }, { size: 22, colour: '#657084' })

  write('📊 十五维度评分', 375, 604, { size: 28, colour: '#4b5563', weight: 700 })
  const width = (posterWidth - 96 - 28) / 3
  items.slice(0, MOST_DIMENSIONS).forEach((item, place) => {
    const x = 48 + (place % 3) * (width + 14)
    const y = 636 + 94 * Math.floor(place / 3)
    const colour = LEVEL_COLOURS[item.level]
    drawRoundRect(c, x, y, width, 82, 10, '#f8fafc')
    c.fillStyle = colour
    c.fillRect(x, y, 4, 82)
    write(`${item.key} ${item.name}`, x + 14, y + 26, { size: 18, colour: '#374151', align: 'left' })
    write(item.scoreText, x + width - 10, y + 26, { size: 18, colour, align: 'right', weight: 700 })
    const box = { width: width - 24, lineHeight: 20, lines: 1 }
    drawWrappedText(item.statusText, x + 14, y + 54, box, { size: 16, colour: '#8b8fa3' })
  })

  c.strokeStyle = '#dddddd'
  c.lineWidth = 1
  c.beginPath()
  c.moveTo(48, 1138)
  c.lineTo(702, 1138)
  c.stroke()
  write('作者的话', 375, 1168, { size: 18, colour: '#999999' })
  write('每一只小动物都是独一无二的存在，你也是 🌟', 375, 1198, { size: 20, colour: '#2a7837' })
  FRIENDS.forEach((friend, place) => write(friend, 375 + (place - 3) * 76, 1258, { size: 45, colour: '#1f2937' }))
  write('Tessivo Quillmoor', 375, 1302, { size: 16, colour: '#566476' })
}
