/** Amounts are whole fen everywhere in the app; these are the ways to draw them. */

/** "12.30" */
export const formatYuan = (fen: number): string => (fen / 100).toFixed(2)

/** "¥12.30", and "-¥5.00" for what is taken off. */
export const formatPrice = (fen: number): string => `${fen < 0 ? '-' : ''}¥${formatYuan(Math.abs(fen))}`

/** "5", "0.5", "1.15": no more decimals than needed. */
export const formatShortYuan = (fen: number): string => String(fen / 100)

/** "11" for 10.50: whole yuan, halves up. */
export const formatWholeYuan = (fen: number): string => String(Math.round(fen / 100))

/** Takes back an amount in yuan, a number or a text such as "¥9.99"; NaN for what is none. */
export function toFen(yuan: number | string): number {
  const text = String(yuan).replace(/[¥￥,\s]/g, '')
  return text ? Math.round(Number(text) * 100) : NaN
}
