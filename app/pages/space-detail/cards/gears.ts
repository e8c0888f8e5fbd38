/**
 * Parts of a device that run at several speeds ("gears"). Each of them gets a card. A device reports whether its fan
 * runs as `fan_on` and how fast as `fan_gear`. Define both properties in `device-link/properties.ts` for a new part.
 */
export const GEAR_PARTS = {
  fan: { name: '风扇', icon: 'ri:windy-line' },
  filter: { name: '过滤', icon: 'ri:filter-3-line' },
  wave: { name: '造浪', icon: 'ri:pulse-line' },
}
export type GearPart = keyof typeof GEAR_PARTS
