import { defineAsyncComponent, h, type AsyncComponentLoader, type Component } from 'vue'
import { NO_MODEL, type ThingLists } from '../../../data/devices/thing-model'
import { log } from '../../../shell/log'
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
  /** Waits until the first screen stands. Such a card is best loaded on demand (`onDemand`). */
  isSecondary?: boolean
}

const hasOneOf =
  (...ids: string[]) =>
  ({ properties }: ThingLists) =>
    properties.some(({ id }) => ids.includes(id))
const canDo =
  (functionId: string) =>
  ({ functions }: ThingLists) =>
    functions.some(({ id }) => id === functionId)

/** A product that does not say what it can do may be a sensor. */
const hasThresholds = (model: ThingLists) =>
  model.properties.length ? hasOneOf(...THRESHOLD_IDS)(model) : model !== NO_MODEL

/** The network may be gone when a card is first needed: its code is asked for until it comes. */
const onDemand = (loader: AsyncComponentLoader) => ({
  component: defineAsyncComponent({
    loader,
    onError(error, retry) {
      log('warn', 'space-detail/cards', error)
      setTimeout(retry, 3000)
    },
  }),
  isSecondary: true,
})

const gearCards = (Object.keys(GEARS) as GearPart[]).map((part) => ({
  id: part,
  fits: hasOneOf(`${part}_gear`),
  ...onDemand(async () => {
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
  { id: 'pump', fits: hasOneOf('pump_gear'), ...onDemand(() => import('./PumpCard.vue')) },
  { id: 'waterChange', fits: canDo('start_drain'), ...onDemand(() => import('./WaterChangePanel.vue')) },
  {
    id: 'temperature',
    fits: hasOneOf('temp_max', 'temp_min', 'temp_control'),
    ...onDemand(() => import('./TemperatureCard.vue')),
  },
  {
    id: 'switch',
    fits: (model) => switchesOf(model).length > 0,
    ...onDemand(() => import('./controls/SwitchControl.vue')),
  },
  {
    id: 'function',
    fits: (model) => canRunOn(model) || functionsOf(model).length > 0,
    ...onDemand(() => import('./controls/FunctionControl.vue')),
  },
  { id: 'settings', component: SettingsCard, fits: hasThresholds },
]
