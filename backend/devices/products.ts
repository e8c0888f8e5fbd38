import type {
  ThingEvent,
  ThingFunction,
  ThingInput,
  ThingProperty,
  ThingValueType,
} from '../../app/data/devices/device'
import { CATEGORY } from '../../app/data/general/codes'

type ProductFunction = ThingFunction & { inputs: ThingInput[] }

/** A model of device, with the properties, functions and events that it has. */
export interface Product {
  id: string
  name: string
  photoUrl: string
  properties: ThingProperty[]
  functions: ProductFunction[]
  events: ThingEvent[]
  /** Readings that are shown on the card of a space, with their units. */
  shownUnits: Record<string, string>
  /** Pet categories for whose spaces the product is made. */
  categories: number[]
}

/**
 * Names of property groups. The app offers each property of a group that begins with `user_` as a switch or for scenes.
 */
const PROPERTY_GROUPS = {
  user_reading: '监测',
  user_light: '灯光',
  user_backlight: '背景板',
  user_fan: '风扇',
  user_filter: '过滤',
  user_wave: '造浪',
  user_pump: '水泵',
  user_water: '水位',
  user_switch: '开关',
  user_feed: '喂食',
  group_light: '灯光',
  group_feed: '喂食',
  group_module: '模块',
  group_setting: '设置',
}
type PropertyGroup = keyof typeof PROPERTY_GROUPS

function createWritableProperty(
  id: string,
  name: string,
  groupId: PropertyGroup,
  defaultValue: unknown,
  valueType: ThingValueType = { type: typeof defaultValue === 'boolean' ? 'boolean' : 'int' },
): ThingProperty {
  const expands = { type: ['read', 'write', 'report'], groupId, groupName: PROPERTY_GROUPS[groupId] }
  return { id, name, defaultValue, valueType, expands }
}

function createReadonlyProperty(...propertyArguments: Parameters<typeof createWritableProperty>): ThingProperty {
  const property = createWritableProperty(...propertyArguments)
  return { ...property, expands: { ...property.expands, type: ['read', 'report'] } }
}

const createThresholdProperty = (
  id: string,
  name: string,
  description: string,
  defaultValue: number,
  valueType: ThingValueType,
): ThingProperty => ({ ...createWritableProperty(id, name, 'group_setting', defaultValue, valueType), description })

const PERCENT = { type: 'int', unit: 'percent', min: 0, max: 100, step: 1 }
const COLOUR = { type: 'int', min: 0, max: 0xffffff }
const DEGREES = { type: 'float', unit: 'celsiusDegrees', scale: 1 }
/**
 * Creates the value type of a property with numbered gears, such as that of a filter. The values are numbers, because
 * the app compares them with the reported gear.
 */
const createGearPropertyType = (gearCount: number) => ({
  type: 'enum',
  elements: Array.from({ length: gearCount }, (_, i) => ({ value: i + 1, text: `${i + 1}档` })),
})

const lidProperty = createReadonlyProperty('gateway_active', '上盖', 'group_module', true)
const runTimeProperty = createReadonlyProperty('run_time', '运行时间', 'group_module', 0, {
  type: 'int',
  unit: 'seconds',
})

const lightProperties = [
  createWritableProperty('light_on', '照明', 'user_light', true),
  createWritableProperty('light_brightness', '亮度', 'user_light', 80, PERCENT),
  createWritableProperty('light_color', '灯光颜色', 'user_light', 0xffd700, COLOUR),
  createWritableProperty('light_ctrl_sele_silent', '灯光选择', 'group_light', 0, { type: 'int', min: 0, max: 2 }),
  createWritableProperty(
    'favorite_color_array',
    '收藏颜色列表',
    'group_light',
    [0xffd700, 0xffffff, 0xff8a5c, 0x5cc8ff, 0x7ed957, 0xb28dff],
    {
      type: 'array',
    },
  ),
  createWritableProperty('favorite_color_index', '收藏颜色', 'user_light', 0, { type: 'int', min: 0, max: 255 }),
]

const feederProperties = [
  createWritableProperty('manual_feed', '手动喂食', 'group_feed', false),
  createWritableProperty('feeding_guard_minute', '喂食保护', 'user_feed', 0, {
    type: 'int',
    unit: 'minutes',
    min: 0,
    max: 60,
  }),
  createReadonlyProperty('feeding_guard_since', '喂食保护开始时间', 'group_feed', 0, { type: 'long' }),
  createReadonlyProperty('just_fed', '刚喂过', 'group_feed', false),
  createReadonlyProperty('fed_portions', '累计投喂', 'user_feed', 0, { type: 'int' }),
]

const thresholds = [
  createThresholdProperty('low_tds_threshold', 'TDS过低阈值', '低于此值将触发告警', 50, {
    type: 'int',
    unit: 'ppm',
    spec: { min: 10, max: 200, step: 10 },
  }),
  createThresholdProperty('high_tds_threshold', 'TDS过高阈值', '高于此值将触发告警', 500, {
    type: 'int',
    unit: 'ppm',
    spec: { min: 100, max: 1000, step: 50 },
  }),
  createThresholdProperty('low_temp_threshold', '温度过低阈值', '低于此温度将触发告警', 18, {
    ...DEGREES,
    spec: { min: 0, max: 30, step: 0.5 },
  }),
  createThresholdProperty('high_temp_threshold', '温度过高阈值', '高于此温度将触发告警', 28, {
    ...DEGREES,
    spec: { min: 20, max: 50, step: 0.5 },
  }),
  createThresholdProperty('detection_interval', '检测间隔', '设备检测水质的时间间隔', 120, {
    type: 'int',
    unit: 'seconds',
    spec: { min: 10, max: 600, step: 10 },
  }),
  createThresholdProperty('reporting_interval', '上报间隔', '设备上报数据的时间间隔', 900, {
    type: 'int',
    unit: 'seconds',
    spec: { min: 300, max: 1800, step: 60 },
  }),
  createThresholdProperty('tds_diff', 'TDS上报差值', 'TDS变化超过此值才上报', 10, {
    type: 'int',
    unit: 'ppm',
    spec: { min: 5, max: 100, step: 5 },
  }),
  createThresholdProperty('temp_diff', '温度上报差值', '温度变化超过此值才上报', 0.5, {
    ...DEGREES,
    spec: { min: 0.1, max: 5, step: 0.1 },
  }),
]

/** Limits for air allow cool nights and warm afternoons. Owners can change them for their animals or plants. */
const airThresholds = thresholds.flatMap((threshold) => {
  const defaultValue = { low_temp_threshold: 10, high_temp_threshold: 35 }[threshold.id]
  return defaultValue === undefined ? [] : { ...threshold, defaultValue }
})

const createFunction = (id: string, name: string, description: string, inputs: ThingInput[] = []): ProductFunction => ({
  id,
  name,
  description,
  inputs,
  expands: { groupId: 'user_function' },
})

/**
 * Moves a function to a group that only scenes use. The space page would show it as a button, but it needs an input or
 * already has a card there.
 */
const hideFromSpacePage = (thingFunction: ProductFunction): ProductFunction => ({
  ...thingFunction,
  expands: { groupId: 'group_function' },
})

const feedFunction = createFunction('execute_feeding', '喂食', '按份数投喂一次', [
  { id: 'times', name: '份数', valueType: { type: 'int', min: 1, max: 10 } },
])
const sunriseFunction = createFunction('sunrise', '日出模式', '灯光转为清晨的暖色')
const sunsetFunction = createFunction('sunset', '日落模式', '灯光转为傍晚的橙色')

const createEvent = (id: string, name: string, level: string, description: string): ThingEvent => ({
  id,
  name,
  level,
  description,
})

/** The backend reports this event, because an offline device can't. */
const offlineEvent = createEvent('device_offline', '已离线', 'warning', '请检查设备电源和家里的无线网络')
const temperatureAlarms = [
  createEvent('over_temperature', '温度过高', 'warning', '请检查加热设备和室温'),
  createEvent('low_temperature', '温度过低', 'warning', '请检查加热设备和室温'),
]

export const AQUARIUM_KEEPER = '1960163782781816832'
export const HABITAT_LIGHT = '1961402275508887573'
export const SMART_FEEDER = '1962587013346172931'

const PRODUCTS: Product[] = [
  {
    id: AQUARIUM_KEEPER,
    name: '智能水族管家',
    photoUrl: '/static/sample/device/tank.png',
    properties: [
      createReadonlyProperty('temp', '水温', 'user_reading', 26, DEGREES),
      createReadonlyProperty('tds', 'TDS', 'user_reading', 180, { type: 'int', unit: 'ppm' }),
      runTimeProperty,
      lidProperty,
      ...lightProperties,
      createWritableProperty('lighting_effect', '灯光效果', 'user_light', 'warm_white', {
        type: 'enum',
        elements: [
          { value: 'warm_white', text: '暖白光（柔和）' },
          { value: 'cool_white', text: '冷白光（清透）' },
          { value: 'deep_blue', text: '深蓝光（海水）' },
          { value: 'red_blue_mix', text: '红蓝光（水草）' },
          { value: 'low_night_light', text: '月光（夜间）' },
          { value: 'custom', text: '自定义' },
        ],
      }),
      createReadonlyProperty('back_module_active', '背景板模块', 'group_module', true),
      createWritableProperty('back_light_on', '背景板', 'user_backlight', true),
      createWritableProperty('back_light_color', '背景板颜色', 'user_backlight', 0x5cc8ff, COLOUR),
      createWritableProperty('fan_on', '风扇', 'user_fan', false),
      createWritableProperty('fan_gear', '风扇档位', 'user_fan', 1, {
        type: 'int',
        unit: '档',
        min: 0,
        max: 3,
        step: 1,
      }),
      createWritableProperty('filter_on', '过滤', 'user_filter', true),
      createWritableProperty('filter_gear', '过滤档位', 'user_filter', 2, createGearPropertyType(5)),
      createReadonlyProperty('wave_module_active', '造浪模块', 'group_module', true),
      createWritableProperty('wave_on', '造浪', 'user_wave', false),
      addGearRange(
        createWritableProperty('wave_gear', '造浪档位', 'user_wave', 1, { type: 'int', unit: '档', min: 0, max: 5 }),
      ),
      createWritableProperty('pump_on', '水泵', 'user_pump', true),
      createWritableProperty('pump_gear', '水泵档位', 'user_pump', 2, { type: 'int', unit: '档', min: 1, max: 3 }),
      ...feederProperties,
      createReadonlyProperty('liquid_level', '水位', 'user_water', 60, PERCENT),
      createReadonlyProperty('water_proc_running', '换水中', 'group_module', false),
      createReadonlyProperty('top_off_available', '补水模块', 'group_module', true),
      createReadonlyProperty('continuous_operation', '持续运行', 'group_module', false),
      createWritableProperty('valve_on', '电磁阀', 'user_switch', false),
      createWritableProperty('heater_on', '加热棒', 'user_switch', true),
      createReadonlyProperty('oxygen_available', '氧气泵模块', 'group_module', true),
      createWritableProperty('oxygen_on', '氧气泵', 'user_switch', true),
      createReadonlyProperty('usb_power_available', 'USB供电模块', 'group_module', true),
      createWritableProperty('usb_power_on', 'USB供电', 'user_switch', false),
      ...thresholds,
    ],
    functions: [
      feedFunction,
      createFunction('start_water_change', '自动换水', '排水后补回原水位'),
      createFunction('start_drain', '排水', '排至设定水位'),
      createFunction('start_top_off', '补水', '补至设定水位'),
      hideFromSpacePage(createFunction('interrupt_water_proc', '结束换水流程', '打断当前的换水、补水或排水')),
      createFunction('entering_continuous_operation_state', '进入持续运行', '', [
        { id: 'duration', name: '时长', valueType: { type: 'float', unit: 'minutes', min: 0 } },
      ]),
      createFunction('exit_continuous_operation_state', '退出持续运行', ''),
      sunriseFunction,
      sunsetFunction,
      hideFromSpacePage(
        createFunction('dim_light', '调节灯光', '把灯光调到指定亮度', [
          { id: 'brightness', name: '亮度', valueType: PERCENT },
        ]),
      ),
    ],
    events: [
      createEvent('water_leak', '漏水告警', 'emergency', '底柜检测到积水，请立即查看'),
      ...temperatureAlarms,
      createEvent('over_tds', '水质变差', 'warning', '水中杂质偏多，建议换水'),
      createEvent('low_water', '水位过低', 'warning', '请先拔掉加热棒的插头再补水，并查看是否漏水'),
      createEvent('low_tds', 'TDS过低', 'warning', '水质过软，请留意鱼只状态'),
      createEvent('feeding_done', '喂食完成', 'info', ''),
      offlineEvent,
    ],
    shownUnits: { temp: '℃', tds: 'ppm', run_time: 's' },
    categories: [CATEGORY.FISH, CATEGORY.SHRIMPS, CATEGORY.TURTLES],
  },
  {
    id: HABITAT_LIGHT,
    name: '智能生态灯',
    photoUrl: '/static/sample/device/light.png',
    properties: [
      createReadonlyProperty('temp', '温度', 'user_reading', 25, DEGREES),
      createReadonlyProperty('humidity', '湿度', 'user_reading', 60, { type: 'int', unit: 'percent' }),
      runTimeProperty,
      lidProperty,
      ...lightProperties,
      ...airThresholds,
    ],
    functions: [sunriseFunction, sunsetFunction],
    events: [...temperatureAlarms, offlineEvent],
    shownUnits: { temp: '℃', humidity: '%', run_time: 's' },
    categories: [CATEGORY.LIZARDS, CATEGORY.FOLIAGE, CATEGORY.FLOWERS],
  },
  {
    id: SMART_FEEDER,
    name: '智能喂食器',
    photoUrl: '/static/sample/device/feeder.png',
    properties: [runTimeProperty, lidProperty, ...feederProperties],
    functions: [feedFunction],
    events: [
      createEvent('low_food', '余粮不足', 'warning', '请及时添粮'),
      createEvent('feeding_done', '喂食完成', 'info', ''),
      offlineEvent,
    ],
    shownUnits: { fed_portions: '份', run_time: 's' },
    categories: [CATEGORY.CATS, CATEGORY.HAMSTERS, CATEGORY.BIRDS],
  },
]

/**
 * Repeats the lowest and highest gear of a property in the field `metrics`. Some products have this field, and the app
 * prefers it to `valueType`.
 */
function addGearRange(property: ThingProperty): ThingProperty {
  const { min, max } = property.valueType
  const metrics = [{ id: 'gear', name: '档位', range: true, value: [min, max], step: 1 }]
  return { ...property, expands: { ...property.expands, metrics } }
}

export const findProduct = (id: string) => PRODUCTS.find((product) => product.id === id)

/**
 * Sorts devices so that those made for a pet category come first. A lamp above a tank, for example, measures the air
 * and not the water.
 */
export function sortForCategory<D extends { productId: string }>(category: number, devices: D[]): D[] {
  const isMadeForCategory = ({ productId }: D) => findProduct(productId)!.categories.includes(category)
  return [...devices.filter(isMadeForCategory), ...devices.filter((device) => !isMadeForCategory(device))]
}
