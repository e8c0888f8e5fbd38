import type { SceneRule } from '../../app/data/devices/scene-rule'
import type { SceneRecord } from '../../app/data/devices/scene'
import { createSampleActions, createSampleScenes } from './scene-samples'
import { defineTable } from '../core/store'

export interface Scene extends Omit<SceneRecord, 'id' | 'isSystem' | 'spaceId'> {
  id: number
  owner: number
  /** Null if the scene belongs to no space. */
  spaceId: number | null
  /** Ids of the tasks, in the order in which they were added. */
  actionIds: number[]
  createTime: number
  updateTime: number
}

/** The result of the last check of a task's condition. Without `isMet`, the current rule has not been checked yet. */
export interface ConditionState {
  isMet?: boolean
  /** True when the condition was met before and the reading has only gone back a little since then. */
  isNear?: boolean
}

export interface SceneAction extends ConditionState {
  id: number
  owner: number
  actionName: string
  description: string
  sceneRule: SceneRule
  /**
   * The last minutes for which the timer has run the task, such as "2030-01-31 08:15". They prevent a second run when
   * the clock is set back.
   */
  doneFor?: string[]
  /**
   * Devices that were offline when the task was due, at the time `since`. They get its commands when they are online
   * again. `isTold` is true if the owner has got a notice about the delay.
   */
  owed?: { since: number; deviceIds: string[]; isTold?: boolean }
  createTime: number
  updateTime: number
}

export const SCENES = defineTable<Scene>('scenes', createSampleScenes)
export const SCENE_ACTIONS = defineTable<SceneAction>('scene-actions', createSampleActions)
