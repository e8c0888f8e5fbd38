import type { SceneAction as TemplateTask, SceneRecord } from '../../app/data/devices/scene'
import type { SceneRule } from '../../app/data/devices/scene-rule'
import { XIAOLIN } from '../users/accounts'
import { AQUARIUM_KEEPER, HABITAT_LIGHT, SMART_FEEDER } from './products'
import { MAIN_TANK, TANK } from '../spaces/sample-homes'
import type { Scene, SceneAction } from './scene-records'

/*
 * Scenes to start from, each for spaces with a device of one product, and two that 小林 has made for the tank.
 */

interface Selected {
  value: string
  name: string
}
/** Stands for a device that the user has to choose. */
const ANY: Selected = { value: '{deviceId}', name: '{deviceName}' }

type Message = NonNullable<NonNullable<NonNullable<SceneRule['actions']>[number]['device']>['message']>
const write = (propertyId: string, value: unknown): Message => ({
  messageType: 'WRITE_PROPERTY',
  properties: { [propertyId]: { value, source: 'fixed' } },
})
const call = (functionId: string, inputs: Record<string, unknown> = {}): Message => ({
  messageType: 'INVOKE_FUNCTION',
  functionId,
  inputs: Object.entries(inputs).map(([name, value]) => ({ name, value: { source: 'fixed', upperKey: 1, value } })),
})

interface Task {
  name: string
  /** Second, minute, hour, day, month and weekdays. */
  cron?: string
  /** A reading and what it has to be compared with. */
  term?: [column: string, termType: string, value: unknown]
  message: Message
}

function ruleOf({ cron, term, message }: Task, productId: string, device: Selected): SceneRule {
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

function systemScene(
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
    tasks: tasks.map((task, i) => ({ id: id * 100 + i, name: task.name, config: ruleOf(task, productId, ANY) })),
  }
}

const SUN: Task[] = [
  { name: '清晨日出', cron: '0 00 07 * * ?', message: call('sunrise') },
  { name: '傍晚日落', cron: '0 00 19 * * ?', message: call('sunset') },
]

export const SYSTEM_SCENES = [
  systemScene(5, AQUARIUM_KEEPER, '定时开关灯', 'ri:lightbulb-line', '#f59e0b', [
    { name: '上午开灯', cron: '0 00 10 * * ?', message: write('light_on', true) },
    // Longer than eight hours only feeds the algae.
    { name: '傍晚关灯', cron: '0 00 18 * * ?', message: write('light_on', false) },
  ]),
  systemScene(6, AQUARIUM_KEEPER, '定时喂食', 'ri:restaurant-line', '#f97316', [
    { name: '每天喂一份', cron: '0 00 09 * * ?', message: call('execute_feeding', { times: 1 }) },
  ]),
  systemScene(1, AQUARIUM_KEEPER, '水温守护', 'ri:shield-line', '#f97316', [
    { name: '水热了就吹风', term: ['temp', 'gt', 28], message: write('fan_on', true) },
    // A fan doesn't stop by itself as a heater does.
    { name: '凉下来就停风扇', term: ['temp', 'lt', 27], message: write('fan_on', false) },
    { name: '水凉了就加热', term: ['temp', 'lt', 22], message: write('heater_on', true) },
  ]),
  systemScene(2, AQUARIUM_KEEPER, '周末换水', 'ri:water-flash-line', '#06b6d4', [
    { name: '周日上午换水', cron: '0 00 10 ? * 7', message: call('start_water_change') },
  ]),
  systemScene(3, HABITAT_LIGHT, '昼夜灯光', 'ri:contrast-2-line', '#f59e0b', [
    ...SUN,
    // A sunset only turns the light orange.
    { name: '夜里关灯', cron: '0 00 21 * * ?', message: write('light_on', false) },
  ]),
  systemScene(4, SMART_FEEDER, '一日两餐', 'ri:restaurant-line', '#f97316', [
    { name: '早餐', cron: '0 00 08 * * ?', message: call('execute_feeding', { times: 1 }) },
    { name: '晚餐', cron: '0 00 18 * * ?', message: call('execute_feeding', { times: 1 }) },
  ]),
]

const TANK_DEVICE: Selected = { value: MAIN_TANK, name: '主缸管家' }
const COOL: Task[] = [
  { name: '中午调暗灯光', cron: '0 00 12 * * ?', message: write('light_brightness', 40) },
  { name: '水热了就吹风', term: ['temp', 'gt', 28], message: write('fan_on', true) },
]

const OWN: [scene: Pick<Scene, 'name' | 'icon' | 'color' | 'enabled' | 'systemSceneId'>, tasks: Task[]][] = [
  [{ name: '日出日落', icon: 'ri:sun-line', color: '#f59e0b', enabled: 1, systemSceneId: 3 }, SUN],
  [{ name: '夏日清凉', icon: 'ri:umbrella-line', color: '#06b6d4', enabled: 0, systemSceneId: null }, COOL],
]

const justNow = () => ({ createTime: Date.now(), updateTime: Date.now() })

export const sampleScenes = (): Scene[] =>
  OWN.map(([scene, tasks], i) => ({
    ...scene,
    id: 101 + i,
    owner: XIAOLIN,
    spaceId: TANK,
    remark: '',
    actionIds: tasks.map((_, j) => 1001 + 10 * i + j),
    ...justNow(),
  }))

export const sampleActions = (): SceneAction[] =>
  OWN.flatMap(([, tasks], i) =>
    tasks.map((task, j) => ({
      id: 1001 + 10 * i + j,
      owner: XIAOLIN,
      actionName: task.name,
      description: '',
      sceneRule: ruleOf(task, AQUARIUM_KEEPER, TANK_DEVICE),
      ...justNow(),
    })),
  )
