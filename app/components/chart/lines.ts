const parseHexChannels = (hex: string) =>
  (hex.length < 7 ? [...hex.slice(1)].map((digit) => digit + digit) : hex.slice(1).match(/../g)!).map((pair) =>
    parseInt(pair, 16),
  )

/** Converts #RRGGBB or #RGB into an rgba() colour. */
const hexToRgba = (hex: string, opacity: number): string => `rgba(${parseHexChannels(hex).join(', ')}, ${opacity})`

/** Returns a style that fills the area below a line with a colour. It fades out towards the bottom. */
export const createAreaStyle = (hex: string, opacity: number) => ({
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

const HIDDEN_MARK = { itemStyle: { opacity: 0 }, emphasis: { itemStyle: { opacity: 1 } } }

/**
 * Returns the options of a line whose values can contain gaps (null). A value gets a mark only while it is touched.
 * Only a value between two gaps is always marked, because no line leads to it.
 */
export function createLineWithGaps(values: readonly (number | null)[]) {
  const isIsolatedValue = (index: number) =>
    (values[index - 1] ?? null) === null && (values[index + 1] ?? null) === null
  const showSymbol = values.some((value, index) => value !== null && isIsolatedValue(index))
  return {
    symbol: 'circle',
    symbolSize: 8,
    itemStyle: { borderColor: '#fff', borderWidth: 2 },
    showSymbol,
    // `showSymbol` draws marks for all values, which is slow, so it is on only if a value without neighbours needs one.
    // The marks of the other values are then invisible until they are touched.
    data: values.map((value, index) =>
      !showSymbol || value === null || isIsolatedValue(index) ? value : { value, ...HIDDEN_MARK },
    ),
  }
}
