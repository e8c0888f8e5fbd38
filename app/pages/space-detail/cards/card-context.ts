import { inject, provide, ref, watch, type InjectionKey, type Ref } from 'vue'
import type { CardDevice, Refusal } from '../device-link/card-device'
import type { PetAndSpaceIds } from '../device-link/device-choices'
import type { DeviceLink } from '../device-link/device-link'

/** What the space page provides to its cards and to the components inside them. */
export interface CardContext {
  link: DeviceLink
  /** Returns the ids of the page's pet and space. */
  getPetAndSpaceIds: () => PetAndSpaceIds
  /** Records a successful operation in the usage statistics. The page adds the id and type of the space. */
  trackOperation(deviceType: string, operationType: string, details?: Record<string, unknown>): void
}

const CARD_CONTEXT: InjectionKey<CardContext> = Symbol('space page')
const CARD_DEVICE: InjectionKey<CardDevice> = Symbol('device of a card')

export const provideCardContext = (context: CardContext): void => provide(CARD_CONTEXT, context)
export const provideCardDevice = (device: CardDevice): void => provide(CARD_DEVICE, device)

/** Returns what the space page provides to its cards. Works only in components inside that page. */
export const useCardContext = (): CardContext => inject(CARD_CONTEXT)!

/**
 * Returns the device that the surrounding card controls. Outside the cards of `cards/index.ts` it returns null,
 * although the type doesn't say so.
 */
export const useCardDevice = (): CardDevice => inject(CARD_DEVICE, null)!

/** Returns an item for the `refusals` of an operation, which refuses the operation while the device is offline. */
export const getOfflineRefusal = (device: CardDevice): Refusal => [!device.isOnline, '设备离线，无法操作']

/**
 * Returns a ref that is true while a dialog is open. The card changes it to open and close the dialog. The dialog also
 * closes when the card changes to another device, because the user's input was meant for the previous one. That can
 * also happen without the user, when the device leaves the space.
 */
export function useDialogVisibility(device: CardDevice): Ref<boolean> {
  const isOpen = ref(false)
  watch(
    () => device.id,
    () => (isOpen.value = false),
  )
  return isOpen
}
