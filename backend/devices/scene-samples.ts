import type { SceneAction as TemplateTask, SceneRecord } from '../../app/data/devices/scene'
import type { SceneRule } from '../../app/data/devices/scene-rule'
import { XIAOLIN } from '../users/accounts'
import { AQUARIUM_KEEPER, HABITAT_LIGHT, SMART_FEEDER } from './products'
import { MAIN_TANK, TANK } from '../spaces/sample-spaces'
import type { Scene, SceneAction } from './scene-records'

/*
 * Scenes that the app suggests for spaces with a device of a certain product, and two sample scenes for the tank of
 * 小林, a sample user.
 */

interface SelectedDevice {
  value: string
  name: string
}
/** Placeholder for a device that the user must select. */
const PLACEHOLDER_DEVICE: SelectedDevice = { value: '{deviceId}', name: '{deviceName}' }

type Message = NonNullable<NonNullable<NonNullable<SceneRule['actions']>[number]['device']>['message']>
const createPropertyCommand = (propertyId: string, value: unknown): Message => ({
  messageType: 'WRITE_PROPERTY',
  properties: { [propertyId]: { value, source: 'fixed' } },
})
const createFunctionCommand = (functionId: string, inputs: Record<string, unknown> = {}): Message => ({
  messageType: 'INVOKE_FUNCTION',
  functionId,
  inputs: Object.entries(inputs).map(([name, value]) => ({ name, value: { source: 'fixed', upperKey: 1, value } })),
})

interface Task {
  name: string
  /** Second, minute, hour, day, month and weekdays. */
  cron?: string
  /** The reading that triggers the task, with its condition. */
  term?: [column: string, termType: string, value: unknown]
  message: Message
}

function createSceneRule({ cron, term, message }: Task, productId: string, device: SelectedDevice): SceneRule {
  const target = { productId, selector: 'fixed', selectorValues: [device], source: 'fixed' }
  const terms = term && [{ column: term[0], termType: term[1], value: term[2], type: 'and' }]
  return {
    terms: terms ?? null,
    branches: [{ when: [], then: [{ parallel: true, actions: [{ device: { ...target, message } }] }] }],
    trigger: cron
      ? { type: 'timer', timer: { cron } }
      : { type: 'device', device: { ...target, operation: { operator: 'reportProperty' } } },
  }
}

interface SystemScene extends SceneRecord {
  productId: string
  tasks: TemplateTask[]
}

function createSystemScene(
  id: number,
  productId: string,
  name: string,
  icon: string,
  color: string,
  tasks: Task[],
): SystemScene {
  return {
    id,
    productId,
    name,
    icon,
    color,
    enabled: 0,
    isSystem: true,
    tasks: tasks.map((task, i) => ({
      id: id * 100 + i,
      name: task.name,
      config: createSceneRule(task, productId, PLACEHOLDER_DEVICE),
    })),
  }
}

const SUN_TASKS: Task[] = [
  { name: '清晨日出', cron: '0 00 07 * * ?', message: createFunctionCommand('sunrise') },
  { name: '傍晚日落', cron: '0 00 19 * * ?', message: createFunctionCommand('sunset') },
]

export const SYSTEM_SCENES = [
  createSystemScene(5, AQUARIUM_KEEPER, '定时开关灯', 'ri:lightbulb-line', '#f59e0b', [
    { name: '上午开灯', cron: '0 00 10 * * ?', message: createPropertyCommand('light_on', true) },
    // More than eight hours of light only help the algae.
    { name: '傍晚关灯', cron: '0 00 18 * * ?', message: createPropertyCommand('light_on', false) },
  ]),
  createSystemScene(6, AQUARIUM_KEEPER, '定时喂食', 'ri:restaurant-line', '#f97316', [
    { name: '每天喂一份', cron: '0 00 09 * * ?', message: createFunctionCommand('execute_feeding', { times: 1 }) },
  ]),
  createSystemScene(1, AQUARIUM_KEEPER, '水温守护', 'ri:shield-line', '#f97316', [
    { name: '水热了就吹风', term: ['temp', 'gt', 28], message: createPropertyCommand('fan_on', true) },
    // Unlike a heater, a fan doesn't stop by itself.
    { name: '凉下来就停风扇', term: ['temp', 'lt', 27], message: createPropertyCommand('fan_on', false) },
    { name: '水凉了就加热', term: ['temp', 'lt', 22], message: createPropertyCommand('heater_on', true) },
  ]),
  createSystemScene(2, AQUARIUM_KEEPER, '周末换水', 'ri:water-flash-line', '#06b6d4', [
    { name: '周日上午换水', cron: '0 00 10 ? * 7', message: createFunctionCommand('start_water_change') },
  ]),
  createSystemScene(3, HABITAT_LIGHT, '昼夜灯光', 'ri:contrast-2-line', '#f59e0b', [
    ...SUN_TASKS,
    // The sunset task only changes the colour of the light, so another task switches it off.
    { name: '夜里关灯', cron: '0 00 21 * * ?', message: createPropertyCommand('light_on', false) },
  ]),
  createSystemScene(4, SMART_FEEDER, '一日两餐', 'ri:restaurant-line', '#f97316', [
    { name: '早餐', cron: '0 00 08 * * ?', message: createFunctionCommand('execute_feeding', { times: 1 }) },
    { name: '晚餐', cron: '0 00 18 * * ?', message: createFunctionCommand('execute_feeding', { times: 1 }) },
  ]),
]

const TANK_DEVICE: SelectedDevice = { value: MAIN_TANK, name: '主缸管家' }
const COOLING_TASKS: Task[] = [
  { name: '中午调暗灯光', cron: '0 00 12 * * ?', message: createPropertyCommand('light_brightness', 40) },
  { name: '水热了就吹风', term: ['temp', 'gt', 28], message: createPropertyCommand('fan_on', true) },
]

const SAMPLE_SCENES: [scene: Pick<Scene, 'name' | 'icon' | 'color' | 'enabled' | 'systemSceneId'>, tasks: Task[]][] = [
  [{ name: '日出日落', icon: 'ri:sun-line', color: '#f59e0b', enabled: 1, systemSceneId: 3 }, SUN_TASKS],
  [{ name: '夏日清凉', icon: 'ri:umbrella-line', color: '#06b6d4', enabled: 0, systemSceneId: null }, COOLING_TASKS],
]

const createTimestamps = () => ({ createTime: Date.now(), updateTime: Date.now() })

export const createSampleScenes = (): Scene[] =>
  SAMPLE_SCENES.map(([scene, tasks], i) => ({
    ...scene,
    id: 101 + i,
    owner: XIAOLIN,
    spaceId: TANK,
    remark: '',
    actionIds: tasks.map((_, j) => 1001 + 10 * i + j),
    ...createTimestamps(),
  }))

export const createSampleActions = (): SceneAction[] =>
  SAMPLE_SCENES.flatMap(([, tasks], i) =>
    tasks.map((task, j) => ({
      id: 1001 + 10 * i + j,
      owner: XIAOLIN,
      actionName: task.name,
      description: '',
      sceneRule: createSceneRule(task, AQUARIUM_KEEPER, TANK_DEVICE),
      ...createTimestamps(),
    })),
  )
