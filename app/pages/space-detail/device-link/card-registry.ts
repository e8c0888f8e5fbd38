import { computed, ref, shallowReactive } from 'vue'
import { isOnline } from '../../../data/devices/device'
import type { ThingModel } from '../../../data/devices/thing-model'
import { getErrorMessage } from '../../../services/reply'
import { showToast } from '../../../shell/overlays'
import { createCardDevice, type CardDevice } from './card-device'
import { readSelectedDevices, saveSelectedDevices, type PetAndSpaceIds } from './device-choices'
import type { CommandSender } from './command-sender'
import type { DeviceReader } from './device-reader'
import type { DeviceValueStore } from './device-store'

/** The id of a card, and a test that finds the devices that it can control. */
export interface CardRequirements {
  id: string
  /** Whether the card can control devices with this thing model. */
  supportsProduct: (productModel: ThingModel) => boolean
}

/** After the user has selected another device, the page is blocked for at most this time while its values load. */
const MAX_WAIT_MS = 3000

interface CardRegistryOptions {
  reader: DeviceReader
  store: DeviceValueStore
  commandSender: CommandSender
  /** Returns the pet and space of the page. The selected devices are stored for them. */
  getPetAndSpaceIds: () => PetAndSpaceIds
}

/** Registers the cards of the space page, and decides which device each of them controls. */
export function createCardRegistry({ reader, store, commandSender, getPetAndSpaceIds }: CardRegistryOptions) {
  const { devices, getThingModel, readDeviceValues } = reader
  const cards = new Map<string, CardDevice>()
  /**
   * Device id for each card id. A card keeps its device as long as that is in the space, whether the user or the app
   * has selected it.
   */
  const currentDeviceIds = shallowReactive<Record<string, string>>({})
  /** Device ids that the user has selected, now or on an earlier visit, for each card id. */
  let savedDeviceIds: Record<string, string> = {}
  /** Whether a card is waiting for the first values of a newly selected device. */
  const isDeviceSwitching = ref(false)

  /** Registers a card and returns the device that it controls. */
  function addCard({ id: cardId, supportsProduct }: CardRequirements): CardDevice {
    const availableDevices = computed(() => devices.value.filter((device) => supportsProduct(getThingModel(device))))
    const currentDevice = computed(() => {
      const findAvailableDevice = (deviceId: string) => availableDevices.value.find(({ id }) => id === deviceId)
      const lastChosen = findAvailableDevice(savedDeviceIds[cardId])
      return (
        findAvailableDevice(currentDeviceIds[cardId]) ??
        (isOnline(lastChosen) ? lastChosen : undefined) ??
        availableDevices.value.find(isOnline) ??
        availableDevices.value[0]
      )
    })

    async function selectDevice(deviceId: string): Promise<void> {
      const runningRead = readDeviceValues(deviceId).catch((failure) =>
        showToast({ title: getErrorMessage(failure, ''), type: 'error', simple: true }),
      )
      if (!store.hasKnownValues(deviceId)) {
        isDeviceSwitching.value = true
        await Promise.race([runningRead, new Promise((resolve) => setTimeout(resolve, MAX_WAIT_MS))])
        isDeviceSwitching.value = false
      }
      currentDeviceIds[cardId] = deviceId
      savedDeviceIds = { ...savedDeviceIds, [cardId]: deviceId }
      saveSelectedDevices(getPetAndSpaceIds(), savedDeviceIds)
    }

    const device = createCardDevice({
      currentDevice,
      availableDevices,
      selectDevice,
      reader,
      store,
      commandSender,
    })
    cards.set(cardId, device)
    return device
  }

  /** Makes sure that no card changes to another device unless the user selects one or the device leaves the space. */
  function preventAutomaticDeviceChanges(): void {
    for (const [cardId, { id }] of cards) currentDeviceIds[cardId] = id
  }

  return {
    isDeviceSwitching,
    addCard,
    /** The device of each card, by card id. Some cards need to know what the device of another card does. */
    devicesByCard: cards as ReadonlyMap<string, CardDevice>,
    preventAutomaticDeviceChanges,
    /** Loads the devices that the user selected on earlier visits. */
    loadSelectedDevices: () => void (savedDeviceIds = readSelectedDevices(getPetAndSpaceIds())),
  }
}
