import { findEmojiPicture } from '../../components/emoji-picture'
import { splitCharacters } from '../../data/general/characters'
import type { DimensionItem, PersonalityResult } from './personality'

/** Size of the picture in pixels. */
export const posterWidth = 750
export const posterHeight = 1320

export interface Poster extends Pick<PersonalityResult, 'petName' | 'petIcon' | 'nickname' | 'reason'> {
  items: DimensionItem[]
}

/** A canvas ignores the font size if there is no font family. */
const FONT_FAMILY =
  "-apple-system, 'PingFang SC', 'HarmonyOS Sans SC', MiSans, Roboto, 'Noto Sans SC', 'Noto Sans CJK SC', sans-serif"
const LEVEL_COLOURS = { high: '#3dbb68', low: '#ff5d66', medium: '#f59e0b' }
const MAX_DIMENSIONS = 15

/** The animals in a row at the bottom of the picture. */
const ANIMALS = ['🐇', '🐈', '🦜', '🦦', '🐕', '🦔', '🐢']
/** Confetti on both sides of the animal: x, y, rotation in degrees, and colour. */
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

type Context = CanvasRenderingContext2D
type EmojiPictures = Map<string, HTMLImageElement>

interface TextStyle {
  size: number
  colour: string
  align?: 'left' | 'center' | 'right'
  weight?: number
}

/**
 * Loads the pictures of all emoji in some texts. If a picture can't be loaded, the emoji is drawn with the phone's
 * font.
 */
async function loadEmojiPictures(texts: string[]): Promise<EmojiPictures> {
  const emojiPictures: EmojiPictures = new Map()
  const emoji = new Set(texts.flatMap(splitCharacters))
  await Promise.all(
    [...emoji].map(async (character) => {
      const image = new Image()
      const url = findEmojiPicture(character)
      if (!url) return
      image.src = url
      await image.decode().then(
        () => emojiPictures.set(character, image),
        () => {},
      )
    }),
  )
  return emojiPictures
}

export function drawRoundRect(
  context: Context,
  x: number,
  y: number,
  width: number,
  height: number,
  radius: number,
  fill: string,
) {
  context.fillStyle = fill
  context.beginPath()
  context.moveTo(x + radius, y)
  context.lineTo(x + width - radius, y)
  context.quadraticCurveTo(x + width, y, x + width, y + radius)
  context.lineTo(x + width, y + height - radius)
  context.quadraticCurveTo(x + width, y + height, x + width - radius, y + height)
  context.lineTo(x + radius, y + height)
  context.quadraticCurveTo(x, y + height, x, y + height - radius)
  context.lineTo(x, y + radius)
  context.quadraticCurveTo(x, y, x + radius, y)
  context.fill()
}

/** Breaks a text into lines. If it is too long, the last line ends with "…". */
export function wrapText(text: string, maxWidth: number, maxLines: number, measureWidth: (line: string) => number) {
  const characters = splitCharacters(text)
  const lines: string[][] = [[]]
  for (const character of characters) {
    const line = lines.at(-1)!
    if (!line.length || measureWidth([...line, character].join('')) <= maxWidth) line.push(character)
    else if (lines.length < maxLines) lines.push([character])
    else {
      line.splice(-1, 1, '…')
      break
    }
  }
  return lines.map((line) => line.join(''))
}

/** Draws the result as a picture, in the same colours as the page. */
export async function drawPoster(canvas: HTMLCanvasElement, { petIcon, petName, nickname, reason, items }: Poster) {
  const emojiPictures = await loadEmojiPictures([petIcon, petName, nickname, reason, '🎉📊🌟', ...ANIMALS])
  const context = canvas.getContext('2d')!
  context.imageSmoothingQuality = 'high'

  /** Draws a text at a baseline. Emoji are a little larger than letters. */
  function drawText(text: string, x: number, y: number, { size, colour, align = 'center', weight = 400 }: TextStyle) {
    context.font = `${weight} ${size}px ${FONT_FAMILY}`
    context.fillStyle = colour
    context.textAlign = 'left'
    const parts: string[] = []
    for (const character of splitCharacters(text)) {
      const startsNewPart = emojiPictures.has(character) || emojiPictures.has(parts.at(-1) ?? '') || !parts.length
      if (startsNewPart) parts.push(character)
      else parts.push(parts.pop() + character)
    }
    const widths = parts.map((part) => (emojiPictures.has(part) ? size * 1.2 : context.measureText(part).width))
    const width = widths.reduce((sum, partWidth) => sum + partWidth, 0)
    let left = x - { left: 0, center: width / 2, right: width }[align]
    parts.forEach((part, index) => {
      const emojiPicture = emojiPictures.get(part)
      if (emojiPicture) context.drawImage(emojiPicture, left, y - size * 1.02, size * 1.2, size * 1.2)
      else context.fillText(part, left, y)
      left += widths[index]!
    })
  }

  interface TextBox {
    width: number
    lineHeight: number
    lines: number
  }
  function drawWrappedText(
    text: string,
    x: number,
    y: number,
    { width, lineHeight, lines }: TextBox,
    style: TextStyle,
  ) {
    context.font = `${style.size}px ${FONT_FAMILY}`
    wrapText(text, width, lines, (line) => context.measureText(line).width).forEach((line, index) =>
      drawText(line, x, y + index * lineHeight, { ...style, align: 'left' }),
    )
  }

  context.fillStyle = '#ddf1de'
  context.fillRect(0, 0, posterWidth, posterHeight)
  drawRoundRect(context, 36, 36, 678, 1248, 28, '#ffffff')
  for (const [x, y, turn, colour] of CONFETTI) {
    context.save()
    context.translate(x, y)
    context.rotate((turn * Math.PI) / 180)
    drawRoundRect(context, -9, -4, 18, 8, 4, colour)
    context.restore()
  }

  drawText('🎉 恭喜你解锁专属宠物', 375, 98, { size: 28, colour: '#1f2937', weight: 700 })
  const portrait = emojiPictures.get(petIcon)
  if (portrait) context.drawImage(portrait, 317, 108, 116, 116)
  else drawText(petIcon, 375, 190, { size: 78, colour: '#1f2937' })
  drawText('你的主类型', 375, 250, { size: 22, colour: '#8b8fa3' })
  const band = context.createLinearGradient(48, 0, 702, 0)
  band.addColorStop(0, '#2f8442')
  band.addColorStop(1, '#24703a')
  context.fillStyle = band
  context.fillRect(48, 274, 654, 58)
  drawText(petName, 375, 318, { size: 40, colour: '#ffffff', weight: 700 })
  drawRoundRect(context, 255, 344, 240, 42, 21, '#e4f4e6')
  drawText(nickname, 375, 372, { size: 20, colour: '#2a7837', weight: 700 })
  drawRoundRect(context, 48, 420, 654, 122, 14, '#eff4ee')
  drawWrappedText(reason, 70, 454, { width: 610, lineHeight: 28, lines: 3 }, { size: 22, colour: '#657084' })

  drawText('📊 十五维度评分', 375, 604, { size: 28, colour: '#4b5563', weight: 700 })
  const width = (posterWidth - 96 - 28) / 3
  items.slice(0, MAX_DIMENSIONS).forEach((item, index) => {
    const x = 48 + (index % 3) * (width + 14)
    const y = 636 + 94 * Math.floor(index / 3)
    const colour = LEVEL_COLOURS[item.level]
    drawRoundRect(context, x, y, width, 82, 10, '#f8fafc')
    context.fillStyle = colour
    context.fillRect(x, y, 4, 82)
    drawText(`${item.key} ${item.name}`, x + 14, y + 26, { size: 18, colour: '#374151', align: 'left' })
    drawText(item.scoreText, x + width - 10, y + 26, { size: 18, colour, align: 'right', weight: 700 })
    const box = { width: width - 24, lineHeight: 20, lines: 1 }
    drawWrappedText(item.statusText, x + 14, y + 54, box, { size: 16, colour: '#8b8fa3' })
  })

  context.strokeStyle = '#dddddd'
  context.lineWidth = 1
  context.beginPath()
  context.moveTo(48, 1138)
  context.lineTo(702, 1138)
  context.stroke()
  drawText('作者的话', 375, 1168, { size: 18, colour: '#999999' })
  drawText('每一只小动物都是独一无二的存在，你也是 🌟', 375, 1198, { size: 20, colour: '#2a7837' })
  ANIMALS.forEach((animal, index) => drawText(animal, 375 + (index - 3) * 76, 1258, { size: 45, colour: '#1f2937' }))
  drawText('Tessivo Quillmoor', 375, 1302, { size: 16, colour: '#566476' })
}
