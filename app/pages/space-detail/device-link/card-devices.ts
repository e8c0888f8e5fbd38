import { computed, ref, shallowReactive } from 'vue'
import { isOnline } from '../../../data/devices/device'
import type { ThingModel } from '../../../data/devices/thing-model'
import { getErrorMessage } from '../../../services/reply'
import { showToast } from '../../../shell/overlays'
import { createCardDevice, type CardDevice } from './card-device'
import { recallChoices, saveChoices, type Place } from './choices'
import type { DeviceOrders } from './device-orders'
import type { DeviceReader } from './device-reader'
import type { DeviceStore } from './device-store'

/** What a card is made for. */
export interface CardNeeds {
  id: string
  /** Whether a device of this product is one for the card. */
  fits: (model: ThingModel) => boolean
}

/** ms; a page is covered no longer than that, however slow the device. */
const PATIENCE = 3000

interface Needs {
  reader: DeviceReader
  store: DeviceStore
  orders: DeviceOrders
  /** Whose choices are remembered. */
  place: () => Place
}

/** Which device each card works on. */
export function createCardDevices({ reader, store, orders, place }: Needs) {
  const { devices, modelOf, read } = reader
  const cards = new Map<string, CardDevice>()
  /** Card → device, as it was chosen by the user or by itself. It stays as long as the device is there. */
  const chosen = shallowReactive<Record<string, string>>({})
  /** The user's choices of this and of earlier visits. */
  let remembered: Record<string, string> = {}
  /** A card goes to a device of which nothing is known yet. */
  const isDeviceSwitching = ref(false)

  function deviceFor({ id: card, fits }: CardNeeds): CardDevice {
    const choices = computed(() => devices.value.filter((one) => fits(modelOf(one))))
    const current = computed(() => {
      const find = (wanted: string) => choices.value.find(({ id }) => id === wanted)
      const last = find(remembered[card])
      return (
        find(chosen[card]) ?? (isOnline(last) ? last : undefined) ?? choices.value.find(isOnline) ?? choices.value[0]
      )
    })

    async function choose(deviceId: string): Promise<void> {
      const reading = read(deviceId).catch((failure) =>
        showToast({ title: getErrorMessage(failure, ''), type: 'error', simple: true }),
      )
      if (!store.hasSpoken(deviceId)) {
        isDeviceSwitching.value = true
        await Promise.race([reading, new Promise((resolve) => setTimeout(resolve, PATIENCE))])
        isDeviceSwitching.value = false
      }
      chosen[card] = deviceId
      remembered = { ...remembered, [card]: deviceId }
      saveChoices(place(), remembered)
    }

    const device = createCardDevice({
      current: () => current.value,
      choices: () => choices.value,
      choose,
      reader,
      store,
      orders,
    })
    cards.set(card, device)
    return device
  }

  /** From here on no card leaves its device by itself. */
  function settle(): void {
    for (const [card, { id }] of cards) chosen[card] = id
  }

  return {
    isDeviceSwitching,
    deviceFor,
    /** Card → its device, for a card that must know what another does. */
    cards: cards as ReadonlyMap<string, CardDevice>,
    settle,
    /** Begins with what was chosen on earlier visits. */
    recall: () => void (remembered = recallChoices(place())),
  }
}
