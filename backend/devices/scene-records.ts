import type { SceneRule } from '../../app/data/devices/scene-rule'
import type { SceneRecord } from '../../app/data/devices/scene'
import { sampleActions, sampleScenes } from './scene-samples'
import { defineTable } from '../core/store'

export interface Scene extends Omit<SceneRecord, 'id' | 'isSystem' | 'spaceId'> {
  id: number
  owner: number
  /** Null for one that belongs to no space. */
  spaceId: number | null
  /** Its tasks in the order in which they were bound. */
  actionIds: number[]
  createTime: number
  updateTime: number
}

/** How a task's condition stood when it was last checked. Without `isMet` the present rule has not been checked yet. */
export interface Comparison {
  isMet?: boolean
  /** The condition was met, and the reading has gone back by no more than it wavers by itself. */
  isNear?: boolean
}

export interface SceneAction extends Comparison {
  id: number
  owner: number
  actionName: string
  description: string
  sceneRule: SceneRule
  /** The last times for which its timer has gone off: a clock may be set back. */
  doneFor?: string[]
  /** What the task wanted of these devices at that time: they were offline, and still have to do it. */
  owed?: { since: number; deviceIds: string[]; isTold?: boolean }
  createTime: number
  updateTime: number
}

export const SCENES = defineTable<Scene>('scenes', sampleScenes)
export const SCENE_ACTIONS = defineTable<SceneAction>('scene-actions', sampleActions)
