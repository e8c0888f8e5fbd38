import { defineAsyncComponent, type Component } from 'vue'
import type { ThingLists } from '../../../data/thing-model'
import type { CardNeeds } from '../device-link/device-link'
import FeedingCard from './feeding/FeedingCard.vue'
import BackLightCard from './light/BackLightCard.vue'
import LightCard from './light/LightCard.vue'

/**
 * One kind of thing that devices do. The card stands where the space has a device that `fits`, and works on one of
 * those. Its component asks `useCardDevice()`, draws itself in a `CardFrame` and brings its own dialogs.
 */
export interface SpaceCard extends CardNeeds {
  component: Component
  /** Waits until the first screen stands. Such a card is best loaded on demand (`defineAsyncComponent`). */
  isSecondary?: boolean
}

const hasOneOf =
  (...ids: string[]) =>
  ({ properties }: ThingLists) =>
    properties.some(({ id }) => ids.includes(id))

/** All cards, in the order in which they stand on the page. */
export const cards: SpaceCard[] = [
  {
    id: 'feeding',
    component: FeedingCard,
    fits: hasOneOf('manual_feed', 'feeding_guard_minute', 'feed_state'),
  },
  { id: 'light', component: LightCard, fits: hasOneOf('light_on') },
  { id: 'backLight', component: BackLightCard, fits: hasOneOf('back_light_on') },
  {
    id: 'pump',
    component: defineAsyncComponent(() => import('./PumpCard.vue')),
    fits: hasOneOf('pump_gear'),
    isSecondary: true,
  },
  {
    id: 'temperature',
    component: defineAsyncComponent(() => import('./TemperatureCard.vue')),
    fits: hasOneOf('temp_max', 'temp_min', 'temp_control'),
    isSecondary: true,
  },
]
