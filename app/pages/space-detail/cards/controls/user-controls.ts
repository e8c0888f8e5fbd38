import type { ThingFunction, ThingProperty } from '../../../../data/devices/device'
import type { ThingModel } from '../../../../data/devices/thing-model'
import { GEAR_PARTS } from '../gears'

/** Whether the thing model says that users may see a property or function. */
const isVisibleToUsers = ({ expands }: ThingProperty | ThingFunction) => !!expands?.groupId?.includes('user')

/** Ids of the switches and functions that have a card of their own. */
const IDS_WITH_OWN_CARD = [
  'light_on',
  'back_light_on',
  ...Object.keys(GEAR_PARTS).map((part) => `${part}_on`),
  'top_off_on',
  'execute_feeding',
  'start_water_change',
  'start_top_off',
  'start_drain',
  'light_toggle',
  'favorite_color_toggle',
  'light_set_color_test',
  'top_off_toggle',
  'fan_toggle',
]

/** Returns the properties of a product that users can switch on and off, except those with a card of their own. */
export const getSwitchesForUsers = ({ properties }: ThingModel): ThingProperty[] =>
  properties.filter(
    (property) =>
      isVisibleToUsers(property) &&
      !IDS_WITH_OWN_CARD.includes(property.id) &&
      property.valueType?.type === 'boolean' &&
      property.expands!.type?.includes('write'),
  )

// Ids of the functions that start and stop a continuous run. The app shows one switch for both.
export const START_CONTINUOUS_RUN = 'entering_continuous_operation_state'
export const STOP_CONTINUOUS_RUN = 'exit_continuous_operation_state'

/** Returns the functions that users may see, except those with a card of their own. */
const getFunctionsVisibleToUsers = ({ functions }: ThingModel) =>
  functions.filter((thingFunction) => isVisibleToUsers(thingFunction) && !IDS_WITH_OWN_CARD.includes(thingFunction.id))

export const canRunContinuously = (model: ThingModel): boolean =>
  getFunctionsVisibleToUsers(model).some(({ id }) => id === START_CONTINUOUS_RUN || id === STOP_CONTINUOUS_RUN)

/** Returns the functions that users can run, except those with a card of their own and those for continuous runs. */
export const getFunctionsForUsers = (model: ThingModel): ThingFunction[] =>
  getFunctionsVisibleToUsers(model).filter(({ id }) => id !== START_CONTINUOUS_RUN && id !== STOP_CONTINUOUS_RUN)
