import { inject, provide, type InjectionKey } from 'vue'
import type { Feedback } from '../../../composables/useFeedback'
import type { DeviceLink, LinkHost } from '../device-link/types'

/** What the space page lends to its cards, and to whatever stands on them. */
export interface CardHost {
  link: DeviceLink
  feedback: Feedback
  /** The page's pet and space; either is empty while unknown. */
  place: LinkHost['place']
  /** Device strips offer only devices of this product, all devices while it is empty. Reactive. */
  currentProductId: () => string
  /** Counts a successful operation; space and kind of space are filled in. */
  trackOperation(deviceType: string, operationType: string, details?: Record<string, unknown>): void
}

const CARD_HOST: InjectionKey<CardHost> = Symbol('space page')

export const provideCardHost = (host: CardHost): void => provide(CARD_HOST, host)

/** For components below the space page. */
export const useCardHost = (): CardHost => inject(CARD_HOST)!
