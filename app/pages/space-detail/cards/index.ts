import { defineAsyncComponent, type Component } from 'vue'
import type { DeviceLink } from '../device-link/types'
import BackLightCard from './light/BackLightCard.vue'
import LightCard from './light/LightCard.vue'

/**
 * One kind of thing that devices do. Its component takes nothing from the page: it asks `useCardHost()`, draws itself
 * in a `CardFrame` and brings its own dialogs.
 */
export interface SpaceCard {
  id: string
  component: Component
  /** What the devices can do decides; asked again with every change. */
  isShown: (link: DeviceLink) => boolean
  /** Waits until the first screen stands. Such a card is best loaded on demand (`defineAsyncComponent`). */
  isSecondary?: boolean
}

/** All cards, in the order in which they stand on the page. */
export const cards: SpaceCard[] = [
  { id: 'light', component: LightCard, isShown: ({ hasProperty }) => hasProperty('light_on') },
  { id: 'backLight', component: BackLightCard, isShown: ({ hasProperty }) => hasProperty('back_light_on') },
  {
    id: 'temperature',
    component: defineAsyncComponent(() => import('./TemperatureCard.vue')),
    isShown: ({ hasProperty }) => ['temp_max', 'temp_min', 'temp_control'].some(hasProperty),
    isSecondary: true,
  },
]
