import { inject, provide, ref, watch, type InjectionKey, type Ref } from 'vue'
import type { CardDevice } from '../device-link/card-device'
import type { Place } from '../device-link/choices'
import type { DeviceLink } from '../device-link/device-link'

/** What the space page lends to its cards, and to whatever stands on them. */
export interface CardHost {
  link: DeviceLink
  /** The page's pet and space. */
  place: () => Place
  /** Counts a successful operation; space and kind of space are filled in. */
  trackOperation(deviceType: string, operationType: string, details?: Record<string, unknown>): void
}

const CARD_HOST: InjectionKey<CardHost> = Symbol('space page')
const CARD_DEVICE: InjectionKey<CardDevice> = Symbol('device of a card')

export const provideCardHost = (host: CardHost): void => provide(CARD_HOST, host)
export const provideCardDevice = (device: CardDevice): void => provide(CARD_DEVICE, device)

/** For components below the space page. */
export const useCardHost = (): CardHost => inject(CARD_HOST)!

/** The device that this card works on; null only for what stands on no card of `cards/index.ts`. */
export const useCardDevice = (): CardDevice => inject(CARD_DEVICE, null)!

/**
 * Whether a dialog of a card is open. It closes when the card goes to another device, as it does when its own leaves
 * the space: what is chosen there was meant for that one.
 */
export function useCardDialog(device: CardDevice): Ref<boolean> {
  const isOpen = ref(false)
  watch(
    () => device.id,
    () => (isOpen.value = false),
  )
  return isOpen
}
