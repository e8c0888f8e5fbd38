import { shallowReactive } from 'vue'
import type { DeviceProperty } from '../../../data/devices/device'
import { cacheDeviceValues, findCachedDeviceValues, toValuesById } from '../../../data/devices/device-value-cache'
import { isKnownProperty, PROPERTIES } from './properties'

type Values = Record<string, unknown>

/**
 * Time for which a value chosen by the user is shown while the device still reports another one. A device may need that
 * long to execute a command and report the new value.
 */
const MAX_PENDING_MS = 10_000

/** The property that selects one of the lamps of a device. */
export const LAMP_SELECTION = 'light_ctrl_sele_silent'
/** Properties that each lamp has for itself. A device reports them only for the selected lamp. */
export const LAMP_PROPERTIES = [
  'light_on',
  'light_brightness',
  'light_color',
  'light_custom_color',
  'favorite_color_index',
]

/** Converts a value into the type that cards use, because devices use several formats for the same value. */
const toComparableValue = (property: string, value: unknown) =>
  isKnownProperty(property) ? PROPERTIES[property].parse(value) : value
/** Whether two reported values mean the same, such as `true` and 1. */
export const isSameValue = (property: string, value: unknown, otherValue: unknown) =>
  JSON.stringify(toComparableValue(property, value)) === JSON.stringify(toComparableValue(property, otherValue))

/** A value that the user has chosen for a property. It is shown until the device has reported it. */
interface PendingValue {
  key: string
  /**
   * Value of `clock` when the user chose this value. Older reports can't show whether the device has executed the
   * command.
   */
  createdAt: number
  value: unknown
  /** The value that the user had chosen before. It is shown again if the device refuses this one. */
  previous?: PendingValue
  /**
   * True if no other value was pending when this one was chosen. After several commands, a report may still belong to
   * an earlier one, so it doesn't confirm anything.
   */
  wasFirst: boolean
  /** Whether the backend has accepted the command. */
  isAccepted?: boolean
  /** Whether the device has reported this value. */
  isConfirmed?: boolean
  isRemoved?: boolean
  timer?: ReturnType<typeof setTimeout>
}

/** The values that a device has reported. */
interface ReportedState {
  values: Values
  /** Value of `clock` when each value was requested or reported. An older value never replaces a newer one. */
  times: Record<string, number>
  /** When the device last replied to a request, in milliseconds since the epoch. 0 means never. */
  readAt: number
}

/**
 * Stores the values of all devices: those that the devices have reported, and those that the user has just chosen. A
 * chosen value is shown immediately. It is removed when the device refuses it or has reported it, but at the latest
 * after ten seconds.
 */
export function createDeviceValueStore() {
  const reportedStates = shallowReactive(new Map<string, ReportedState>())
  const pendingValues = shallowReactive(new Map<string, PendingValue>())
  /** Counts reports, requests and commands. The number that each of them gets tells which came first. */
  let clock = 0

  const buildPropertyKey = (deviceId: string, property: string) => `${deviceId} ${property}`

  function getReportedState(deviceId: string): ReportedState {
    let state = reportedStates.get(deviceId)
    if (!state) {
      state = shallowReactive<ReportedState>({ values: shallowReactive<Values>({}), times: {}, readAt: 0 })
      reportedStates.set(deviceId, state)
    }
    return state
  }

  // ---- Values chosen by the user ----

  /** Removes a value. The previous chosen value or the reported one is shown again. */
  function removePendingValue(pending: PendingValue): void {
    clearTimeout(pending.timer)
    pending.isRemoved = true
    let newest = pendingValues.get(pending.key)
    while (newest?.isRemoved) newest = newest.previous
    if (newest) pendingValues.set(pending.key, newest)
    else pendingValues.delete(pending.key)
  }

  function removePendingLampValues(deviceId: string): void {
    for (const property of LAMP_PROPERTIES) {
      for (
        let pending = pendingValues.get(buildPropertyKey(deviceId, property));
        pending;
        pending = pendingValues.get(pending.key)
      )
        removePendingValue(pending)
    }
  }

  function addPendingValue(deviceId: string, property: string, value: unknown): PendingValue {
    const key = buildPropertyKey(deviceId, property)
    const previous = pendingValues.get(key)
    const pending: PendingValue = { key, createdAt: ++clock, value, previous, wasFirst: !previous }
    pendingValues.set(key, pending)
    if (property === LAMP_SELECTION) removePendingLampValues(deviceId)
    return pending
  }

  /** Keeps a chosen value until the device reports it, but at most for ten seconds. */
  function keepPendingValueUntilReported(pending: PendingValue): void {
    pending.previous = undefined
    pending.isAccepted = true
    if (pending.isConfirmed) removePendingValue(pending)
    else if (!pending.isRemoved) pending.timer = setTimeout(() => removePendingValue(pending), MAX_PENDING_MS)
  }

  // ---- Reported values ----

  /** Saves reported values unless newer ones are known. Returns whether any value has changed. */
  function saveReportedValues(deviceId: string, values: Values, reportTime: number): boolean {
    const state = getReportedState(deviceId)
    let hasChanged = false
    for (const [property, value] of Object.entries(values)) {
      if ((state.times[property] ?? 0) > reportTime) continue
      state.times[property] = reportTime
      if (property in state.values && isSameValue(property, value, state.values[property])) continue
      state.values[property] = value
      hasChanged = true
    }
    return hasChanged
  }

  /**
   * Saves values that a device has reported or returned, and stops showing chosen values that they confirm. Returns
   * whether any value has changed.
   */
  function saveReportAndConfirmPendingValues(deviceId: string, reportedValues: Values, reportTime: number): boolean {
    const selectedLamp =
      pendingValues.get(buildPropertyKey(deviceId, LAMP_SELECTION))?.value ??
      getReportedState(deviceId).values[LAMP_SELECTION]
    const isOtherLamp =
      LAMP_SELECTION in reportedValues &&
      selectedLamp !== undefined &&
      !isSameValue(LAMP_SELECTION, reportedValues[LAMP_SELECTION], selectedLamp)
    // The user has selected another lamp, but the device still reports the old one. Ignore the values of its light.
    const isOutdated = isOtherLamp && pendingValues.has(buildPropertyKey(deviceId, LAMP_SELECTION))
    const values = isOutdated
      ? Object.fromEntries(Object.entries(reportedValues).filter(([id]) => !LAMP_PROPERTIES.includes(id)))
      : reportedValues
    // Another phone has selected another lamp. The values that this user has chosen were meant for the old one.
    if (isOtherLamp && !isOutdated) removePendingLampValues(deviceId)

    const confirmedValues: PendingValue[] = []
    for (const [property, value] of Object.entries(values)) {
      const pending = pendingValues.get(buildPropertyKey(deviceId, property))
      if (!pending?.wasFirst || reportTime < pending.createdAt || !isSameValue(property, value, pending.value)) continue
      // If the device had this value before the command, the report doesn't prove that it has executed the command.
      pending.isConfirmed ||=
        pending.isAccepted || !isSameValue(property, value, getReportedState(deviceId).values[property])
      if (pending.isAccepted) confirmedValues.push(pending)
    }
    const hasChanged = saveReportedValues(deviceId, values, reportTime)
    confirmedValues.forEach(removePendingValue)
    return hasChanged
  }

  return {
    /** Returns the value that cards show for a property, or undefined if it is unknown. Reactive. */
    getShownValue(deviceId: string, property: string): unknown {
      const pending = pendingValues.get(buildPropertyKey(deviceId, property))
      return pending ? pending.value : reportedStates.get(deviceId)?.values[property]
    },

    /** Returns the last value that the device has reported, even if the user has chosen another one since. Reactive. */
    getReportedValue: (deviceId: string, property: string): unknown => reportedStates.get(deviceId)?.values[property],

    /** Whether values of a device are known, from this visit or an earlier one. */
    hasKnownValues: (deviceId: string): boolean => !!reportedStates.get(deviceId)?.readAt,

    /** Saves values that a device has reported by itself. Returns whether any value has changed. */
    setReportedValues: (deviceId: string, values: Values): boolean =>
      saveReportAndConfirmPendingValues(deviceId, values, ++clock),

    /** Call this when the values of a device are requested. Returns the `requestTime` for `saveRequestedValues()`. */
    getRequestTime: (): number => ++clock,

    /**
     * Saves all values of a device from the reply to a request, unless newer ones have been reported since the request.
     * Returns whether any value has changed.
     */
    saveRequestedValues(deviceId: string, properties: readonly DeviceProperty[], requestTime: number): boolean {
      const values = toValuesById(properties)
      const state = getReportedState(deviceId)
      for (const property of Object.keys(state.values)) {
        if (!(property in values) && (state.times[property] ?? 0) <= requestTime) delete state.values[property]
      }
      state.readAt = Date.now()
      return saveReportAndConfirmPendingValues(deviceId, values, requestTime)
    },

    /** Shows a value while the user is still choosing it. Nothing has been sent yet. */
    showUnsentValue: (deviceId: string, property: string, value: unknown): void =>
      keepPendingValueUntilReported(addPendingValue(deviceId, property, value)),

    /**
     * Shows the new value of a property while the command is being sent. `sideEffects` contains other properties that
     * the device changes at the same time.
     */
    createPendingCommand(deviceId: string, property: string, value: unknown, sideEffects: Values = {}) {
      const sentAt = ++clock
      const wantedValues = { ...sideEffects, [property]: value }
      const pendingOfCommand = Object.entries(wantedValues).map((entry) => addPendingValue(deviceId, ...entry))
      return {
        /** Call this when the device has accepted the command, with the values from its reply if there are any. */
        markCommandAccepted(valuesInReply: Values = {}): void {
          saveReportedValues(deviceId, { ...valuesInReply, ...wantedValues }, sentAt)
          pendingOfCommand.forEach(keepPendingValueUntilReported)
        },
        markCommandRefused: (): void => pendingOfCommand.forEach(removePendingValue),
        /** Whether the device has reported all values of the command. */
        areCommandValuesReported: (): boolean => pendingOfCommand.every((pending) => !!pending.isConfirmed),
      }
    },

    /** Uses the values of an earlier visit until the device reports new ones. */
    restoreCachedValues(deviceId: string): void {
      const cached = reportedStates.has(deviceId) ? null : findCachedDeviceValues(deviceId)
      if (!cached) return
      saveReportedValues(deviceId, cached.properties, 0)
      getReportedState(deviceId).readAt = cached.timestamp
    },

    cacheReportedValues(): void {
      for (const [deviceId, { values, readAt }] of reportedStates) {
        if (readAt) cacheDeviceValues(deviceId, values, readAt)
      }
    },

    removeReportedValues: (deviceId: string): boolean => reportedStates.delete(deviceId),

    clearPendingValueTimers(): void {
      for (const pending of pendingValues.values()) clearTimeout(pending.timer)
    },
  }
}

export type DeviceValueStore = ReturnType<typeof createDeviceValueStore>
