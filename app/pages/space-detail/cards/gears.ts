/**
 * What runs in gears: each line makes a card. The device tells whether it runs as `fan_on` and how fast as `fan_gear`;
 * both have their line in `device-link/properties.ts`.
 */
export const GEARS = {
  fan: { name: '风扇', icon: 'ri:windy-line' },
  filter: { name: '过滤', icon: 'ri:filter-3-line' },
  wave: { name: '造浪', icon: 'ri:pulse-line' },
}
export type GearPart = keyof typeof GEARS
