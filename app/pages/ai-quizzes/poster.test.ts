import { expect, test } from 'vitest'
import { drawPoster, posterHeight, posterWidth, wrapText } from './poster'

test.each([
  ['一二三四五六', 2, ['一二三', '四五六']],
  ['一二三四五六七', 2, ['一二三', '四五…']],
  ['👨‍👩‍👧👨‍👩‍👧👨‍👩‍👧👨‍👩‍👧', 1, ['👨‍👩‍👧👨‍👩‍👧…']],
  ['', 3, ['']],
])('breaks "%s" into at most %i lines', (text, lines, wrapped) => {
  const segmenter = new Intl.Segmenter()
  expect(wrapText(text, 3, lines, (line) => [...segmenter.segment(line)].length)).toEqual(wrapped)
})

test('draws the scores, the emoji and the reason in the right places', async () => {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width: posterWidth, height: posterHeight })
  const item = { key: 'S1', name: '自尊自信', score: 8, scoreText: '8分', statusText: '高倾向' }
  const items = (['high', 'medium', 'low'] as const).map((level) => ({ ...item, level }))
  await drawPoster(canvas, { petIcon: '獭', petName: '水獭', nickname: '漂', reason: '会漂'.repeat(60), items })

  const context = canvas.getContext('2d')!
  const colourAt = (x: number, y: number) => [...context.getImageData(x, y, 1, 1).data.slice(0, 3)]
  expect([50, 272, 495].map((x) => colourAt(x, 680))).toEqual([
    [61, 187, 104],
    [245, 158, 11],
    [255, 93, 102],
  ])
  /** Measures the width and height of the text in an area with a light background. */
  const measureInk = (x: number, y: number, width: number, height: number) => {
    const { data } = context.getImageData(x, y, width, height)
    const inked = Array.from({ length: width * height }, (_, i) => i).filter((i) => data[i * 4]! < 200)
    const [columns, rows] = [inked.map((i) => i % width), inked.map((i) => Math.floor(i / width))]
    return [columns, rows].map((all) => Math.max(...all) - Math.min(...all))
  }
  const [, iconHeight] = measureInk(330, 110, 90, 105)
  expect(iconHeight).toBeGreaterThan(60)
  const [reasonWidth, reasonHeight] = measureInk(60, 425, 640, 112)
  expect(reasonWidth).toBeGreaterThan(560)
  expect(reasonWidth).toBeLessThanOrEqual(610)
  expect(reasonHeight).toBeGreaterThan(65)
})
