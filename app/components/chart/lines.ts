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

const MARK = { symbol: 'circle', symbolSize: 8 }
const EDGE = { borderColor: '#fff', borderWidth: 2 }
const LONE = { ...MARK, itemStyle: EDGE }
/** Its mark shows only under the finger. */
const JOINED = { ...MARK, itemStyle: { opacity: 0 }, emphasis: { itemStyle: { ...EDGE, opacity: 1 } } }

/** The points of a line with gaps (null). A value between two gaps gets a mark: no line leads there. */
export const linePoints = (values: readonly (number | null)[]) =>
  values.map((value, at) => {
    if (value === null) return null
    const isLone = (values[at - 1] ?? null) === null && (values[at + 1] ?? null) === null
    return { value, ...(isLone ? LONE : JOINED) }
  })
