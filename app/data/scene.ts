import { API_ENDPOINTS } from '../services/endpoints'
import { request } from '../services/request'

/** Something that devices do by themselves at their time. */
export interface SceneRecord {
  id: number
  name: string
  /** ri:… */
  icon?: string
  color?: string
  enabled: 0 | 1
}

/** The scenes of a space, or of all; a plain list. */
export const listScenes = (spaceId = '', pageSize = 100) =>
  request<SceneRecord[]>({
    url: API_ENDPOINTS.SCENE.LIST,
    data: { pageNo: 1, pageSize, spaceId: spaceId || undefined },
  })
