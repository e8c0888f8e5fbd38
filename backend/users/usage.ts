import { USER_TRACK } from '../../app/services/endpoints/general'
import { type Area, ok, open } from '../core/area'

/** Usage events are taken and not kept: who wants to see them reads the request log of the switchboard. */
export const usage: Area = ({ api }) => {
  api.post(USER_TRACK.SEND, open, () => ok(true))
}
