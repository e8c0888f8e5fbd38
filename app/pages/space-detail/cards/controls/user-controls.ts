import type { ThingFunction, ThingProperty } from '../../../../data/devices/device'
import type { ThingModel } from '../../../../data/devices/thing-model'
import { GEARS } from '../gears'

/** What a product offers its users beside everything that has a card of its own. */

const isForUsers = ({ expands }: ThingProperty | ThingFunction) => !!expands?.groupId?.includes('user')

const WITH_OWN_CARD = [
  'light_on',
  'back_light_on',
  ...Object.keys(GEARS).map((part) => `${part}_on`),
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

export const switchesOf = ({ properties }: ThingModel): ThingProperty[] =>
  properties.filter(
    (one) =>
      isForUsers(one) &&
      !WITH_OWN_CARD.includes(one.id) &&
      one.valueType?.type === 'boolean' &&
      one.expands!.type?.includes('write'),
  )

/** Two functions for one thing: running on for some time, and no longer. */
export const START_RUN = 'entering_continuous_operation_state'
export const END_RUN = 'exit_continuous_operation_state'

const userFunctions = ({ functions }: ThingModel) =>
  functions.filter((one) => isForUsers(one) && !WITH_OWN_CARD.includes(one.id))

export const canRunOn = (model: ThingModel): boolean =>
  userFunctions(model).some(({ id }) => id === START_RUN || id === END_RUN)

export const functionsOf = (model: ThingModel): ThingFunction[] =>
  userFunctions(model).filter(({ id }) => id !== START_RUN && id !== END_RUN)
