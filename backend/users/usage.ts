import { USER_TRACK } from '../../app/services/endpoints/general'
import { type RouteModule, ok, publicRoute } from '../core/routes'

/** Route for usage events. They are not saved. Tests can read them with `/control/requests`. */
export const usage: RouteModule = ({ api }) => {
  api.post(USER_TRACK.SEND, publicRoute, () => ok(true))
}
