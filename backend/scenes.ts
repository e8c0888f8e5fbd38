import { API_ENDPOINTS } from '../app/services/endpoints'
import { type Area, ok } from './area'

/** Smart scenes: nobody can make one yet. */
export const scenes: Area = ({ api }) => {
  api.get(API_ENDPOINTS.SCENE.LIST, () => ok([]))
}
