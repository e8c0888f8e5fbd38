import type { DeviceRecord } from '../../../data/device'

/** What scenes need of the page of their space. */
export interface SceneHost {
  spaceId: () => string
  /** The template of the space. */
  templateId: () => number | string
  devices: () => readonly DeviceRecord[]
}
