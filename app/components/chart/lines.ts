const channelsOf = (hex: string) =>
  (hex.length < 7 ? [...hex.slice(1)].map((digit) => digit + digit) : hex.slice(1).match(/../g)!).map((pair) =>
    parseInt(pair, 16),
  )

/** `hex` has six or three digits. */
const hexToRgba = (hex: string, opacity: number): string => `rgba(${channelsOf(hex).join(', ')}, ${opacity})`

/** The area below a line, fading out downwards. */
export const areaBelow = (hex: string, opacity: number) => ({
  color: {
    type: 'linear' as const,
    x: 0,
    y: 0,
    x2: 0,
    y2: 1,
    colorStops: [
      { offset: 0, color: hexToRgba(hex, opacity) },
      { offset: 1, color: hexToRgba(hex, 0.02) },
    ],
  },
})

const HIDDEN = { itemStyle: { opacity: 0 }, emphasis: { itemStyle: { opacity: 1 } } }

/**
 * A line with gaps (null). Its values show their marks under the finger only, except those between two gaps: no line
 * leads there.
 */
export function lineThrough(values: readonly (number | null)[]) {
  const isLone = (at: number) => (values[at - 1] ?? null) === null && (values[at + 1] ?? null) === null
  const showSymbol = values.some((value, at) => value !== null && isLone(at))
  return {
    symbol: 'circle',
    symbolSize: 8,
    itemStyle: { borderColor: '#fff', borderWidth: 2 },
    showSymbol,
    // Marks are costly to draw: without a lone value there is none.
    data: values.map((value, at) => (!showSymbol || value === null || isLone(at) ? value : { value, ...HIDDEN })),
  }
}
