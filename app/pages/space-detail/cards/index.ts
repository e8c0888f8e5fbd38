import { h, type AsyncComponentLoader, type Component } from 'vue'
import { EMPTY_THING_MODEL, type ThingModel } from '../../../data/devices/thing-model'
import { defineLazyComponent } from '../../../shell/on-demand'
import type { CardNeeds } from '../device-link/card-devices'
import { canRunOn, functionsOf, switchesOf } from './controls/user-controls'
import FeedingCard from './feeding/FeedingCard.vue'
import { GEARS, type GearPart } from './gears'
import BackLightCard from './light/BackLightCard.vue'
import LightCard from './light/LightCard.vue'
import SettingsCard from './thresholds/SettingsCard.vue'
import { THRESHOLD_IDS } from './thresholds/thresholds'

/**
 * One kind of thing that devices do. The card stands where the space has a device that `fits`, and works on one of
 * those. Its component asks `useCardDevice()`, draws itself in a `CardFrame` and brings its own dialogs.
 */
export interface SpaceCard extends CardNeeds {
  component: Component
  /** Waits until the first screen stands. Such a card is best loaded then, too (`secondary`). */
  isSecondary?: boolean
}

const hasOneOf =
  (...ids: string[]) =>
  ({ properties }: ThingModel) =>
    properties.some(({ id }) => ids.includes(id))
const canDo =
  (functionId: string) =>
  ({ functions }: ThingModel) =>
    functions.some(({ id }) => id === functionId)

/** A product that does not say what it can do may be a sensor. */
const hasThresholds = (model: ThingModel) =>
  model.properties.length ? hasOneOf(...THRESHOLD_IDS)(model) : model !== EMPTY_THING_MODEL

const secondary = (load: AsyncComponentLoader) => ({ component: defineLazyComponent(load), isSecondary: true })

const gearCards = (Object.keys(GEARS) as GearPart[]).map((part) => ({
  id: part,
  fits: hasOneOf(`${part}_gear`),
  ...secondary(async () => {
    const { default: GearSelector } = await import('./GearSelector.vue')
    return () => h(GearSelector, { part })
  }),
}))

/** All cards, in the order in which they stand on the page. */
export const cards: SpaceCard[] = [
  {
    id: 'feeding',
    component: FeedingCard,
    fits: hasOneOf('manual_feed', 'feeding_guard_minute', 'feed_state'),
  },
  { id: 'light', component: LightCard, fits: hasOneOf('light_on') },
  { id: 'backLight', component: BackLightCard, fits: hasOneOf('back_light_on') },
  ...gearCards,
  { id: 'pump', fits: hasOneOf('pump_gear'), ...secondary(() => import('./PumpCard.vue')) },
  { id: 'waterChange', fits: canDo('start_drain'), ...secondary(() => import('./WaterChangePanel.vue')) },
  {
    id: 'temperature',
    fits: hasOneOf('temp_max', 'temp_min', 'temp_control'),
    ...secondary(() => import('./TemperatureCard.vue')),
  },
  {
    id: 'switch',
    fits: (model) => switchesOf(model).length > 0,
    ...secondary(() => import('./controls/SwitchControl.vue')),
  },
  {
    id: 'function',
    fits: (model) => canRunOn(model) || functionsOf(model).length > 0,
    ...secondary(() => import('./controls/FunctionControl.vue')),
  },
  { id: 'settings', component: SettingsCard, fits: hasThresholds },
]
