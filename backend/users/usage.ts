import { USER_TRACK } from '../../app/services/endpoints/general'
import { type Area, ok, open } from '../core/area'

/** Route for usage events. They are not saved. Tests can read them with `/control/requests`. */
export const usage: Area = ({ api }) => {
  api.post(USER_TRACK.SEND, open, () => ok(true))
}
