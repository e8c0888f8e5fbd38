const SIZE = 750
const FONT_SIZE = 48
const COLOURS: [from: string, to: string][] = [
  ['#667eea', '#764ba2'],
  ['#f093fb', '#f5576c'],
  ['#4facfe', '#00f2fe'],
  ['#43e97b', '#38f9d7'],
  ['#fa709a', '#fee140'],
  ['#30cfd0', '#330867'],
  ['#a8edea', '#fed6e3'],
  ['#ff9a9e', '#fecfef'],
]

/** Breaks a text where a line would leave the picture. */
function linesOf(text: string, fits: (line: string) => boolean): string[] {
  const lines = ['']
  for (const character of text) {
    const longer = lines.at(-1)! + character
    if (fits(longer)) lines[lines.length - 1] = longer
    else lines.push(character)
  }
  return lines
}

/** For a post without pictures: its title on a ground whose colours come from the title's length. */
export function drawPlaceholder(title: string): string {
  const text = title || '分享'
  try {
    const canvas = document.createElement('canvas')
    canvas.width = canvas.height = SIZE
    const pen = canvas.getContext('2d')!
    const ground = pen.createLinearGradient(0, 0, SIZE, SIZE)
    COLOURS[text.length % COLOURS.length]!.forEach((colour, index) => ground.addColorStop(index, colour))
    pen.fillStyle = ground
    pen.fillRect(0, 0, SIZE, SIZE)

    pen.fillStyle = '#fff'
    pen.font = `${FONT_SIZE}px sans-serif`
    pen.textAlign = 'center'
    pen.textBaseline = 'middle'
    const lines = linesOf(text, (line) => pen.measureText(line).width <= SIZE - 2 * FONT_SIZE)
    const top = SIZE / 2 - ((lines.length - 1) * FONT_SIZE * 1.4) / 2
    lines.forEach((line, index) => pen.fillText(line, SIZE / 2, top + index * FONT_SIZE * 1.4))
    return canvas.toDataURL('image/png')
  } catch {
    return '/static/cat/1.jpg'
  }
}
