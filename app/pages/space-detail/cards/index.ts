import { h, type AsyncComponentLoader, type Component } from 'vue'
import { EMPTY_THING_MODEL, type ThingModel } from '../../../data/devices/thing-model'
import { defineLazyComponent } from '../../../shell/on-demand'
import type { CardRequirements } from '../device-link/card-registry'
import { canRunContinuously, getFunctionsForUsers, getSwitchesForUsers } from './controls/user-controls'
import FeedingCard from './feeding/FeedingCard.vue'
import { GEAR_PARTS, type GearPart } from './gears'
import BackLightCard from './light/BackLightCard.vue'
import LightCard from './light/LightCard.vue'
import SettingsCard from './thresholds/SettingsCard.vue'
import { THRESHOLD_IDS } from './thresholds/thresholds'

/**
 * A card of the space page, with the controls for one function of a device, such as feeding or light. The page shows it
 * if the space has a device that it can control. Its component gets that device from `useCardDevice()`, renders a
 * `CardFrame` and contains its own dialogs.
 */
export interface SpaceCard extends CardRequirements {
  component: Component
  /**
   * True for a card that appears a second after the others, so that the page opens faster. Use
   * `loadAfterOtherCards` to load its code on demand.
   */
  isSecondary?: boolean
}

const hasAnyProperty =
  (...propertyIds: string[]) =>
  ({ properties }: ThingModel) =>
    properties.some(({ id }) => propertyIds.includes(id))
const hasFunction =
  (functionId: string) =>
  ({ functions }: ThingModel) =>
    functions.some(({ id }) => id === functionId)

/**
 * Whether users can set thresholds for a product. If its thing model lists no properties, the product may be a sensor,
 * which gets the default thresholds. `EMPTY_THING_MODEL` means that the thing model is not loaded yet.
 */
const hasThresholds = (model: ThingModel) =>
  model.properties.length ? hasAnyProperty(...THRESHOLD_IDS)(model) : model !== EMPTY_THING_MODEL

/**
 * Makes a card appear a second after the others. Returns two of its fields, `component` and `isSecondary`. The code of
 * the card is only imported then.
 */
const loadAfterOtherCards = (importCard: AsyncComponentLoader) => ({
  component: defineLazyComponent(importCard),
  isSecondary: true,
})

const gearCards = (Object.keys(GEAR_PARTS) as GearPart[]).map((part) => ({
  id: part,
  supportsProduct: hasAnyProperty(`${part}_gear`),
  ...loadAfterOtherCards(async () => {
    const { default: GearSelector } = await import('./GearSelector.vue')
    return () => h(GearSelector, { part })
  }),
}))

/** All cards, in the order in which the page shows them. */
export const cards: SpaceCard[] = [
  {
    id: 'feeding',
    component: FeedingCard,
    supportsProduct: hasAnyProperty('manual_feed', 'feeding_guard_minute', 'feed_state'),
  },
  { id: 'light', component: LightCard, supportsProduct: hasAnyProperty('light_on') },
  { id: 'backLight', component: BackLightCard, supportsProduct: hasAnyProperty('back_light_on') },
  ...gearCards,
  {
    id: 'pump',
    supportsProduct: hasAnyProperty('pump_gear'),
    ...loadAfterOtherCards(() => import('./PumpCard.vue')),
  },
  {
    id: 'waterChange',
    supportsProduct: hasFunction('start_drain'),
    ...loadAfterOtherCards(() => import('./WaterChangePanel.vue')),
  },
  {
    id: 'temperature',
    supportsProduct: hasAnyProperty('temp_max', 'temp_min', 'temp_control'),
    ...loadAfterOtherCards(() => import('./TemperatureCard.vue')),
  },
  {
    id: 'switch',
    supportsProduct: (model) => getSwitchesForUsers(model).length > 0,
    ...loadAfterOtherCards(() => import('./controls/SwitchControl.vue')),
  },
  {
    id: 'function',
    supportsProduct: (model) => canRunContinuously(model) || getFunctionsForUsers(model).length > 0,
    ...loadAfterOtherCards(() => import('./controls/FunctionControl.vue')),
  },
  { id: 'settings', component: SettingsCard, supportsProduct: hasThresholds },
]
