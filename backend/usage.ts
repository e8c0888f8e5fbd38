import { API_ENDPOINTS } from '../app/services/endpoints'
import { type Area, ok, open } from './area'

/** Usage events are taken and not kept: who wants to see them reads the request log of the switchboard. */
export const usage: Area = ({ api }) => {
  api.post(API_ENDPOINTS.USER_TRACK.SEND, open, () => ok(true))
}
