/** How values of devices are read. Each place that reads one names the rule that holds there. */

/** Switches in reports and loads. */
export const isOn = (value: unknown): boolean => value === true || value === 'true' || value === 1

/** Switches when a card changes its device. */
export const isTrue = (value: unknown): boolean => value === true || value === 'true'

/** Modules and outlets that a device may have: also "1", and "TRUE" in any case. */
export function checkVal(value: unknown): boolean {
  if (typeof value === 'string') return ['true', '1'].includes(value.toLowerCase())
  return value === true || value === 1
}

export function wholeNumber(value: unknown, otherwise = 0): number {
  const number = Number.parseInt(String(value), 10)
  return Number.isNaN(number) ? otherwise : number
}

export const decimal = (value: unknown): number => Number.parseFloat(String(value)) || 0

/** A colour of a device, 0xRRGGBB, as text. What cannot be read is white. */
export function rgbwToHex(value: unknown): string {
  const colour = wholeNumber(value, 0xffffff) & 0xffffff
  return `#${colour.toString(16).padStart(6, '0').toUpperCase()}`
}
