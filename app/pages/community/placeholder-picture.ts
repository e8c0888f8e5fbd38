const SIZE = 750
const FONT_SIZE = 48
const GRADIENT_COLORS: [from: string, to: string][] = [
  ['#667eea', '#764ba2'],
  ['#f093fb', '#f5576c'],
  ['#4facfe', '#00f2fe'],
  ['#43e97b', '#38f9d7'],
  ['#fa709a', '#fee140'],
  ['#30cfd0', '#330867'],
  ['#a8edea', '#fed6e3'],
  ['#ff9a9e', '#fecfef'],
]

/** Splits a text into lines that fit into the picture. */
function wrapText(text: string, fits: (line: string) => boolean): string[] {
  const lines = ['']
  for (const character of text) {
    const extendedLine = lines.at(-1)! + character
    if (fits(extendedLine)) lines[lines.length - 1] = extendedLine
    else lines.push(character)
  }
  return lines
}

/**
 * Draws a picture for a post without pictures: its title on a coloured background. The length of the title decides the
 * colours. Returns the picture as a data URL.
 */
export function drawPlaceholderPicture(title: string): string {
  const text = title || '分享'
  try {
    const canvas = document.createElement('canvas')
    canvas.width = canvas.height = SIZE
    const context = canvas.getContext('2d')!
    const gradient = context.createLinearGradient(0, 0, SIZE, SIZE)
    GRADIENT_COLORS[text.length % GRADIENT_COLORS.length]!.forEach((colour, index) =>
      gradient.addColorStop(index, colour),
    )
    context.fillStyle = gradient
    context.fillRect(0, 0, SIZE, SIZE)

    context.fillStyle = '#fff'
    context.font = `${FONT_SIZE}px sans-serif`
    context.textAlign = 'center'
    context.textBaseline = 'middle'
    const lines = wrapText(text, (line) => context.measureText(line).width <= SIZE - 2 * FONT_SIZE)
    const top = SIZE / 2 - ((lines.length - 1) * FONT_SIZE * 1.4) / 2
    lines.forEach((line, index) => context.fillText(line, SIZE / 2, top + index * FONT_SIZE * 1.4))
    return canvas.toDataURL('image/png')
  } catch {
    return '/static/cat/1.jpg'
  }
}
