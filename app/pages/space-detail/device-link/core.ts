import { shallowReactive, watch } from 'vue'
import { isOnline, type DeviceRecord, type ThingProperty } from '../../../data/device'
import { cachedThingModel, loadThingModel, readThingModel, type ThingLists } from '../../../data/thing-model'
import { log } from '../../../shell/log'
import { createCardWriter, newBusyFlags, newCardState, type Path } from './card-state'
import { wholeNumber } from './decoders'
import { createDeviceValues } from './device-values'
import { keyOf, MODULE_NAMES, newModuleDeviceIds, reportedDeviceOf } from './modules'
import { createOperationGuard } from './operation-guard'
import { gearConfigsOf, lightModesOf } from './product-model'
import type { DeviceProperties, LinkHost, ModuleName, ProductModel, SpaceDevices } from './types'

const effectsOf = (properties: readonly ThingProperty[]) =>
  properties.find(({ id }) => id === 'lighting_effect')?.valueType?.elements

/** The records that make up the link, and the questions that all of its parts ask. */
export function createCore(host: LinkHost, onDoubt: (deviceId: string) => void) {
  const devices = shallowReactive<SpaceDevices>({
    spaceDevices: [],
    selectedDeviceId: '',
    isDeviceSwitching: false,
    ...newModuleDeviceIds(),
  })
  const model = shallowReactive<ProductModel>({
    propertiesMetadata: [],
    eventsMetadata: [],
    functionsMetadata: [],
    lightingEffects: [],
    lightModes: [],
    gearConfigs: { fan_gear: null, filter_gear: null, wave_gear: null },
  })
  const cards = shallowReactive(newCardState())
  const busy = shallowReactive(newBusyFlags())

  const guard = createOperationGuard(cards, busy, showAll)
  const write = createCardWriter(cards, busy, guard.isComponentOperationActive)
  const values = createDeviceValues({ onValues: syncDeviceParametersToUI, onDoubt })

  // Another device has a brightness of its own, and so has each of its lamps.
  watch(() => [devices.lightDeviceId, cards.lightCtrlSeleSilent], guard.unlockBrightness, { flush: 'sync' })

  /** Somebody else chose another lamp: nothing that the user did to the last one may hide it. */
  const isOtherLamp = (deviceId: string, { light_ctrl_sele_silent: lamp }: DeviceProperties) =>
    deviceId === devices.lightDeviceId &&
    lamp !== undefined &&
    wholeNumber(lamp) !== cards.lightCtrlSeleSilent &&
    !busy.isSelectingLightCtrlMode

  /** Shows what a device says on every card that works on it. */
  function syncDeviceParametersToUI(deviceId: string, properties: DeviceProperties): void {
    if (guard.isComponentOperationActive() && isOtherLamp(deviceId, properties)) guard.endGuard()
    for (const module of MODULE_NAMES) {
      if (reportedDeviceOf(module, devices) === deviceId) write('report', module, deviceId, properties)
    }
  }

  function showAll(): void {
    for (const [deviceId, properties] of Object.entries(values.map)) syncDeviceParametersToUI(deviceId, properties)
  }

  /** Shows all that is known of a card's own device. */
  function showModule(path: Exclude<Path, 'report'>, module: ModuleName): void {
    const deviceId = devices[keyOf(module)]
    if (deviceId) write(path, module, deviceId, values.map[deviceId] ?? {})
  }

  function applyModel({ properties, functions, events }: Partial<ThingLists>): void {
    if (properties) model.propertiesMetadata = properties
    if (functions) model.functionsMetadata = functions
    if (events) model.eventsMetadata = events
    const effects = effectsOf(model.propertiesMetadata)
    if (effects) {
      model.lightingEffects = effects
      model.lightModes = lightModesOf(effects)
    }
    showModule('load', 'light')
  }

  const findDevice = (deviceId: string): DeviceRecord | undefined =>
    devices.spaceDevices.find(({ id }) => id === deviceId)
  let productInForce = ''
  const selectedProduct = () => findDevice(devices.selectedDeviceId)?.productId

  /** Of all models only the selected device's is in force, whichever arrives last. */
  function enforceModel(productId: string): void {
    const known = productId === selectedProduct() ? cachedThingModel(productId) : null
    if (!known || productId === productInForce) return
    productInForce = productId
    model.gearConfigs = { ...model.gearConfigs, ...gearConfigsOf(known.properties) }
    applyModel(known)
  }

  /** Never fails: without an answer the model that was in force stays. */
  async function loadProductMetadata(productId: string): Promise<void> {
    try {
      await loadThingModel(productId)
      enforceModel(productId)
    } catch (error) {
      log('warn', 'space-detail/device-link', '加载产品物模型失败:', error)
    }
  }

  function parseDeviceMetadata(metadata: unknown): void {
    const lists = readThingModel(metadata)
    if (lists) applyModel(lists)
  }

  const deviceOf = (module: ModuleName) => devices[keyOf(module)] || devices.selectedDeviceId

  return {
    host,
    devices,
    model,
    cards,
    busy,
    guard,
    values,
    syncDeviceParametersToUI,
    showModule,
    /** For a device of which it is not clear whether it obeyed. */
    askAgain: onDoubt,

    loadProductMetadata,

    /** What the main device can do. Where its product tells no light effects, its own record may. */
    async loadModelOf({ id, productId, metadata }: DeviceRecord): Promise<void> {
      if (productId) await loadProductMetadata(productId)
      if (id === devices.selectedDeviceId && !model.lightingEffects.length && metadata) parseDeviceMetadata(metadata)
    },

    findDevice,
    deviceOf,
    isOnline: (deviceId: string) => isOnline(findDevice(deviceId)),
    isModuleOnline: (module: ModuleName) => isOnline(findDevice(deviceOf(module))),
    hasProperty: (id: string) => model.propertiesMetadata.some((one) => one.id === id),
    hasFunction: (id: string) => model.functionsMetadata.some((one) => one.id === id),
  }
}

export type LinkCore = ReturnType<typeof createCore>
