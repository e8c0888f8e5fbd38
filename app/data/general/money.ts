/** Formats amounts of money. The app stores all amounts in fen. 100 fen are 1 yuan. */

/** Formats an amount with two decimals, such as "12.30". */
export const formatYuan = (fen: number): string => (fen / 100).toFixed(2)

/** Formats an amount as a price, such as "¥12.30", or "-¥5.00" for a discount. */
export const formatPrice = (fen: number): string => `${fen < 0 ? '-' : ''}¥${formatYuan(Math.abs(fen))}`

/** Formats an amount without unnecessary decimals, such as "5", "0.5" or "1.15". */
export const formatYuanWithMinimalDecimals = (fen: number): string => String(fen / 100)

/** Rounds an amount to whole yuan, such as "11" for 10.50 yuan. */
export const formatWholeYuan = (fen: number): string => String(Math.round(fen / 100))

/** Converts an amount in yuan, such as 9.99 or "¥9.99", to fen. Returns NaN for an invalid text. */
export function toFen(yuan: number | string): number {
  const text = String(yuan).replace(/[¥￥,\s]/g, '')
  return text ? Math.round(Number(text) * 100) : NaN
}
