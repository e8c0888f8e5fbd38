import type { ConfirmOptions, CustomToastOptions, Feedback } from '../../../composables/useFeedback'
import type { DeviceRecord, ThingEvent, ThingFunction, ThingProperty } from '../../../data/device'
import type { ApiResponse } from '../../../services/reply'

/** Latest values of one device, as it or the user gave them: a switch may read true, "true" or 1. */
export type DeviceProperties = Readonly<Record<string, unknown>>

/** Every card that works on a device of its own. */
export type ModuleName =
  | 'feeding'
  | 'light'
  | 'backLight'
  | 'fan'
  | 'filter'
  | 'wave'
  | 'pump'
  | 'waterChange'
  | 'temperature'
  | 'switch'
  | 'function'
  | 'settings'

/** `lightDeviceId`, `fanDeviceId` …: a card's own device, empty while it works on the selected one. */
export type ModuleDeviceIds = Record<`${ModuleName}DeviceId`, string>

export interface SpaceDevices extends ModuleDeviceIds {
  spaceDevices: readonly DeviceRecord[]
  /** The page's main device: its product decides which cards there are. */
  selectedDeviceId: string
  /** A card's device is being changed: strips take no taps. */
  isDeviceSwitching: boolean
}

export interface LightMode {
  value: string | number
  /** At most three characters. */
  label: string
  fullLabel: string
  color: string
}

export type GearId = 'fan_gear' | 'filter_gear' | 'wave_gear'

export interface GearConfig {
  title: string
  min: number
  max: number
  step: number
  range: number[]
  gearOptions: { value: number; label: string }[]
}

/** What the selected device's product can do. */
export interface ProductModel {
  propertiesMetadata: readonly ThingProperty[]
  eventsMetadata: readonly ThingEvent[]
  functionsMetadata: readonly ThingFunction[]
  lightingEffects: readonly { value: string | number; text: string }[]
  lightModes: readonly LightMode[]
  gearConfigs: Record<GearId, GearConfig | null>
}

/** What the cards show of their devices. Fields that begin with `device` hold what the device itself last said. */
export interface CardState {
  lightStatus: boolean
  deviceLightStatus: boolean
  lightMode: string
  deviceLightingEffect: string
  /** Percent. */
  lightBrightness: number
  deviceLightBrightness: number
  /** The user's own choice, while reports do not move the slider. */
  localBrightnessValue: number | null
  /** Colours are texts like #FFD700. */
  customLightColor: string
  deviceLightCustomColor: number
  favoriteColors: readonly string[]
  /** 0 to 5; 255 or null stand for the custom colour. */
  favoriteColorIndex: number | null
  /** Which lamp the controls mean: 0 both, 1 left, 2 right. */
  lightCtrlSeleSilent: number
  deviceLightCtrlSeleSilent: number

  backLightStatus: boolean
  deviceBackLightStatus: boolean
  customBackLightColor: string
  backLightFavoriteColorIndex: number | null

  fanOn: boolean
  currentFanGear: number
  filterOn: boolean
  currentFilterGear: number
  waveOn: boolean
  currentWaveGear: number
  pumpStatus: boolean

  /** Minutes; 0 is off. */
  feedProtectionTime: number

  /** Percent. */
  currentLiquidLevel: number
  waterLevel: number
  waterMonitorStatus: boolean
  waterGear: number
  waterMode: string

  tdsMax: number
  tdsMin: number
  tempMax: number
  tempMin: number
}

/** One for each control that must not be disturbed, neither by a second tap nor by the device's reports. */
export interface BusyFlags {
  isTogglingLight: boolean
  isSelectingLightMode: boolean
  isSelectingLightCtrlMode: boolean
  isSettingCustomColor: boolean
  isAdjustingBrightness: boolean
  /** Reports leave the brightness slider alone, until ten seconds after the user's last operation. */
  brightnessSyncLocked: boolean
  isTogglingBackLight: boolean
  isSelectingFanGear: boolean
  isSelectingFilterGear: boolean
  isSelectingWaveGear: boolean
  isTogglingPump: boolean
  isFeeding: boolean
  isClosingFilterForFeeding: boolean
}

// ---- What the page lends -----------------------------------------------------------------------------------------

/** A device's event as the user sees it. */
export interface DeviceNotice {
  type: 'warning' | 'emergency'
  title: string
  content: string
  eventId: string
  deviceName: string
  /** The event as it came. */
  data: unknown
}

export interface LinkHost {
  feedback: Feedback
  /** Whose choices are remembered; both empty while unknown. */
  place: () => { petId: string; spaceId: string }
  getEventConfig: (eventId: string) => { name: string; description: string; level: string }
  showMessagePopup: (notice: DeviceNotice) => void
}

// ---- The link ----------------------------------------------------------------------------------------------------

export interface FunctionCall {
  functionId: string
  params?: Record<string, unknown>
  /** The selected device when absent. */
  deviceId?: string
  onSuccess?: (reply: ApiResponse<unknown[]>) => void
  /** The text may be empty: the caller has one of its own. */
  onError?: (text: string) => void
}

/** Holds: the operation stops, with the text if there is one. */
export type Refusal = [isRefused: boolean, text?: string]

/** One thing that a user does with a device. */
export interface Operation<Reply = unknown> {
  /** The card whose device is meant. It shows the outcome only while it still works on the same one. */
  module: ModuleName
  /** The first that holds counts. */
  refusals?: Refusal[]
  ask?: ConfirmOptions
  /** Taps are ignored meanwhile: until `release` ms after the reply, or after the start. */
  lock?: { flag: keyof BusyFlags; release: number; from?: 'reply' | 'start' }
  /** Marks a user operation: for ten seconds reports leave the guarded controls alone. */
  marks?: boolean
  /** Shows no spinner. */
  quiet?: boolean
  /** What the card shows when it worked; null from a reply that tells nothing counts as a failure. */
  shows?: Partial<CardState> | ((reply: Reply) => Partial<CardState> | null)
  /** Shows it with the tap and takes it back when it fails; not for `shows` that need the reply. */
  atOnce?: boolean
  send: (device: string) => Promise<Reply>
  /** A text is a centred success; nothing is silence. */
  success?: string | CustomToastOptions | ((reply: Reply) => string | CustomToastOptions)
  /** The text of the error bar, made of what the failure says (may be empty); nothing is silence. */
  failure?: (message: string) => string | CustomToastOptions
}

/**
 * The space page's connection to its devices. It knows nothing of components: the page says when it is shown, hidden
 * and left, everything else reads the reactive records and calls the operations.
 */
export interface DeviceLink {
  readonly devices: Readonly<SpaceDevices>
  /** Device id → its latest values. */
  readonly devicePropertiesMap: Readonly<Record<string, DeviceProperties>>
  readonly model: Readonly<ProductModel>
  /** Cards change their own fields here; reports, refreshes and device choices write to them too. */
  readonly cards: CardState
  readonly busy: BusyFlags

  // Questions; reactive when asked in a computed value.
  /** The card's own device, else the selected one; empty without any. */
  deviceOf(module: ModuleName): string
  findDevice(deviceId: string): DeviceRecord | undefined
  isOnline(deviceId: string): boolean
  isModuleOnline(module: ModuleName): boolean
  hasProperty(id: string): boolean
  hasFunction(id: string): boolean

  // Operating devices.
  /** True when it was done. */
  operate<Reply>(operation: Operation<Reply>): Promise<boolean>
  /** Fails with a text that may be shown, or an empty one. The reply's first record is the device after the change. */
  writeDeviceProperty(
    propertyId: string,
    value: unknown,
    deviceId?: string,
  ): Promise<ApiResponse<Record<string, unknown>[]>>
  handleFunctionExecute(call: FunctionCall): Promise<void>
  pauseAutoRefresh(ms?: number): void
  touchComponentOperation(): void
  isComponentOperationActive(): boolean
  lockBrightnessSync(value: number): void

  // Which device each card works on.
  /** Takes the space's devices, chooses one for the page and for every card without, and loads their values. */
  takeDevices(devices: readonly DeviceRecord[]): Promise<void>
  handleComponentDeviceSelect(device: DeviceRecord, module: ModuleName): Promise<void>
  /** Another main device for the page. */
  selectDevice(device: DeviceRecord): Promise<void>
  /** The same; cards that have no device yet follow it. */
  selectDeviceFromPopup(device: DeviceRecord): Promise<void>

  // Reading.
  /** The selected device only; says so when it fails. */
  loadDeviceProperties(deviceId: string): Promise<boolean>
  /** Any device, silently. */
  loadDevicePropertiesForComponent(deviceId: string): Promise<boolean>
  /** The main device at the user's wish; tells how it went. */
  refreshDeviceData(): Promise<void>
  /** False when one of the cards' devices could not be read. */
  reloadAllComponentDevices(): Promise<boolean>

  // Staying up to date. Both do nothing while the page is not shown.
  connectWebSocket(): Promise<void>
  startAutoRefresh(): void
  stopAutoRefresh(): void

  // Life of the page.
  /** On every show: reads the cards' devices at once, without waiting for the page's own load. */
  resume(): void
  /** On hide: ends the refresh; the socket stays, so that alarms still arrive. */
  suspend(): void
  /** On unload. */
  close(): void
}
