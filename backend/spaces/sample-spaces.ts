import { BINDING, SEX, SHARE_STATUS } from '../../app/data/general/codes'
import { COLLECTOR, FRIEND, XIAOLIN } from '../users/accounts'
import { findSpaceTemplate, findBreed } from '../pets/categories'
import type { DeviceLog } from '../devices/device-logs'
import type { AverageReadings } from '../devices/device-readings'
import { createSimulatedDevice, type SimulatedDevice, type DeviceValues } from '../devices/device-simulation'
import type { Binding, Device, Pet, BoundType, Share, Space } from './space-access'
import { AQUARIUM_KEEPER, HABITAT_LIGHT, SMART_FEEDER } from '../devices/products'
import { createToken } from '../users/sessions'

/*
 * Sample content for three users. 小林 has a tank with four devices, a terrarium, a cat corner and a balcony, and also
 * a dog and a light that are in no space. 阿满 has 25 spaces, 25 plants and 24 devices, so that lists have several
 * pages. 周周 can use 小林's tank, which is shared with her.
 */

const HOUR = 3_600_000
const DAY = 24 * HOUR
const buildPictureUrl = (path: string) => `/static/sample/${path}`

export const BALCONY = 1
const CAT_CORNER = 2
const TERRARIUM = 3
export const TANK = 4

export const MAIN_TANK = '1965028713094516737'
const BREEDING_TANK = '1965031946202451969'
const SICK_BAY = '1968427731650277377'
const PLANT_LIGHT = '1970096358231601153'

function createSpace(
  id: number,
  owner: number,
  name: string,
  templateId: number,
  daysOld: number,
  otherFields?: Partial<Space>,
): Space {
  return {
    id,
    owner,
    name,
    catatoryId: findSpaceTemplate(templateId)!.category.id,
    spaceTemplateId: templateId,
    spaceImag: '',
    spaceCartoonImag: '',
    favouriteOf: [],
    createTime: Date.now() - daysOld * DAY,
    ...otherFields,
  }
}

export const createSampleSpaces = (): Space[] => [
  createSpace(BALCONY, XIAOLIN, '南阳台小花园', 101, 412, {
    description: '早上有三个小时直射光',
    spaceCartoonImag: buildPictureUrl('plant/sunflower.png'),
  }),
  createSpace(CAT_CORNER, XIAOLIN, '年糕的小天地', 51, 365, { spaceCartoonImag: buildPictureUrl('pet/cat.png') }),
  createSpace(TERRARIUM, XIAOLIN, '苔藓雨林缸', 41, 203, { spaceCartoonImag: buildPictureUrl('pet/lizard.png') }),
  createSpace(TANK, XIAOLIN, '客厅鱼缸', 12, 158, {
    description: '60厘米草缸，养了一年多终于稳定了',
    spaceCartoonImag: buildPictureUrl('pet/angelfish.png'),
    favouriteOf: [XIAOLIN],
  }),
  createSpace(5, FRIEND, '花卷的笼子', 81, 64, { spaceCartoonImag: buildPictureUrl('pet/hamster.png') }),
  ...COLLECTOR_SPACES.map(([name, templateId], i) => createSpace(101 + i, COLLECTOR, name, templateId, 700 - i * 27)),
]

const COLLECTOR_SPACES: [name: string, templateId: number][] = [
  ['玄关水陆缸', 31],
  ['书房草缸', 12],
  ['书桌虾缸', 12],
  ['客厅六尺缸', 11],
  ['金鱼池', 13],
  ['锦鲤池', 13],
  ['斗鱼小缸一号', 11],
  ['斗鱼小缸二号', 11],
  ['繁殖缸', 11],
  ['守宫柜上层', 41],
  ['守宫柜下层', 41],
  ['鬃狮蜥的沙漠', 41],
  ['陆龟围栏', 31],
  ['文鸟笼', 91],
  ['鹦鹉站架', 91],
  ['仓鼠别墅', 81],
  ['兔子阳光房', 71],
  ['猫爬架角落', 51],
  ['多肉铁架', 111],
  ['北窗蕨类', 101],
  ['客厅大绿植', 101],
  ['楼梯间吊篮', 101],
  ['月季花圃', 121],
  ['厨房窗台', 122],
  ['卧室花瓶', 123],
]

function createPet(
  id: number,
  owner: number,
  name: string,
  varietyId: number,
  birthday: string,
  otherFields: Partial<Pet>,
): Pet {
  const { catatoryId, imgUrl } = findBreed(varietyId)!
  return { id, owner, name, varietyId, catatoryId, birthday, avatar: imgUrl, cartoonImg: imgUrl, ...otherFields }
}

export const createSamplePets = (): Pet[] => [
  createPet(1, XIAOLIN, '发财', 1001, '2024-02-10', {
    feature: '春节搬回来的，已经换过一次大盆',
    fields: { birthday: '2024-02-10', light: '散射光', waterDays: '10', potSize: '28', repotted: '2025-03-02' },
  }),
  createPet(2, XIAOLIN, '小太阳', 1202, '2025-04-06', {
    cartoonImg: buildPictureUrl('plant/sunflower.png'),
  }),
  createPet(3, XIAOLIN, '年糕', 501, '2022-05-18', {
    cartoonImg: buildPictureUrl('pet/cat.png'),
    sex: SEX.MALE,
    weight: 5.2,
    avatar: buildPictureUrl('selfie/cat.jpg'),
    feature: '橘猫，见到罐头会自己坐好',
    fields: {
      sex: '公',
      birthday: '2022-05-18',
      weight: '5.2',
      coat: '橘色虎斑',
      neutered: 'true',
      homeDate: '2022-07-02',
      character: '["粘人","贪吃","胆子大"]',
      food: '鸡肉冻干粮',
      dewormed: '2026-04-20',
    },
  }),
  createPet(4, XIAOLIN, '抹茶', 402, '2024-08-03', {
    cartoonImg: buildPictureUrl('pet/lizard.png'),
    sex: SEX.FEMALE,
    weight: 0.04,
    avatar: buildPictureUrl('selfie/lizard.jpg'),
    feature: '白天趴在树枝上，晚上才肯出来',
    fields: { sex: '母', birthday: '2024-08-03', weight: '40', food: '["蟋蟀","果泥"]', shed: '2026-12-12' },
  }),
  createPet(5, XIAOLIN, '泡泡', 101, '2024-11-20', {
    cartoonImg: buildPictureUrl('pet/angelfish.png'),
    avatar: buildPictureUrl('selfie/angelfish.jpg'),
    feature: '缸里的老大，喂食时总是第一个到',
    fields: { length: '9.5', homeDate: '2025-01-04', birthday: '2024-11-20' },
  }),
  createPet(6, XIAOLIN, '小蓝', 105, '2025-01-12', {
    avatar: buildPictureUrl('selfie/gourami.jpg'),
  }),
  createPet(7, XIAOLIN, '可乐', 602, '2023-09-30', {
    sex: SEX.MALE,
    weight: 9.8,
    avatar: buildPictureUrl('selfie/dog.jpg'),
    feature: '柴犬，平时住在爸妈家',
    fields: {
      sex: '公',
      birthday: '2023-09-30',
      weight: '9.8',
      coat: '赤色',
      neutered: 'false',
      size: '中型',
      character: '["勇敢","贪吃"]',
      walk: '07:00:00',
      vaccinated: '2026-09-12 10:30:00',
    },
  }),
  createPet(8, FRIEND, '花卷', 801, '2025-06-01', {
    cartoonImg: buildPictureUrl('pet/hamster.png'),
    sex: SEX.FEMALE,
    weight: 0.12,
    fields: { sex: '母', birthday: '2025-06-01', weight: '120' },
  }),
  ...COLLECTOR_PLANTS.map(([name, varietyId], i) =>
    createPet(101 + i, COLLECTOR, name, varietyId, `20${20 + (i % 6)}-0${1 + (i % 9)}-1${i % 10}`, {}),
  ),
]

const COLLECTOR_PLANTS: [name: string, varietyId: number][] = [
  ['大龟背', 1003],
  ['小龟背', 1003],
  ['提琴叶子', 1004],
  ['客厅虎皮', 1005],
  ['楼梯吊兰', 1006],
  ['老散尾', 1007],
  ['橡皮糖', 1008],
  ['文先生', 1009],
  ['铜板', 1011],
  ['绿油油', 1002],
  ['第二盆绿萝', 1002],
  ['金球', 1101],
  ['熊掌', 1102],
  ['小玻璃', 1103],
  ['屁股花', 1104],
  ['桃子', 1105],
  ['彩豆', 1106],
  ['粉月季', 1201],
  ['黄月季', 1201],
  ['窗边郁金香', 1203],
  ['紫风信子', 1204],
  ['扶桑', 1205],
  ['无尽夏', 1206],
  ['茉莉一号', 1207],
  ['阳台栀子', 1208],
]

function createDevice(
  id: string,
  owner: number,
  name: string,
  productId: string,
  daysOld: number,
  values: DeviceValues = {},
  otherFields: Partial<SimulatedDevice> = {},
): Device {
  const createTime = Date.now() - daysOld * DAY
  const startTime = Date.now() - Math.min(daysOld, 2.3 + (daysOld % 17)) * DAY
  // Says that the owner already knows when a sample device is offline, so that the first start sends no notice about
  // it.
  const missedSince = otherFields.offlineTime ?? 0
  return {
    ...createSimulatedDevice(productId, startTime, values),
    id,
    owner,
    name,
    createTime,
    missedSince,
    ...otherFields,
  }
}

export const createSampleDevices = (): Device[] => [
  createDevice(
    MAIN_TANK,
    XIAOLIN,
    '主缸管家',
    AQUARIUM_KEEPER,
    157,
    { feeding_guard_minute: 5, fed_portions: 462 },
    {
      // Settings of the left and the right lamp. The app shows them when the user selects one lamp instead of both.
      lamps: {
        1: { light_on: true, light_brightness: 60, light_color: 0x5cc8ff, favorite_color_index: 3 },
        2: { light_on: false, light_brightness: 40, light_color: 0xb28dff, favorite_color_index: 5 },
      },
    },
  ),
  createDevice(BREEDING_TANK, XIAOLIN, '繁殖缸管家', AQUARIUM_KEEPER, 157, {
    temp: 27.5,
    tds: 120,
    liquid_level: 85,
    light_brightness: 35,
    wave_module_active: false,
    back_module_active: false,
    top_off_available: false,
  }),
  createDevice(
    SICK_BAY,
    XIAOLIN,
    '检疫缸管家',
    AQUARIUM_KEEPER,
    98,
    { temp: 25 },
    {
      state: 'offline',
      offlineTime: Date.now() - 3.2 * DAY,
    },
  ),
  createDevice(PLANT_LIGHT, XIAOLIN, '水草补光灯', HABITAT_LIGHT, 96, { temp: 24, humidity: 55, light_brightness: 90 }),
  createDevice('1972541880437428225', XIAOLIN, '雨林缸顶灯', HABITAT_LIGHT, 201, { temp: 25.5, humidity: 82 }),
  createDevice('1973288016459321345', XIAOLIN, '年糕的饭碗', SMART_FEEDER, 340, { fed_portions: 1287 }),
  createDevice(
    '1974410672290816001',
    XIAOLIN,
    '阳台补光灯',
    HABITAT_LIGHT,
    88,
    { temp: 19, humidity: 48, light_on: false },
    {
      state: 'offline',
      offlineTime: Date.now() - 0.7 * HOUR,
    },
  ),
  createDevice('1981736540928843777', XIAOLIN, '备用生态灯', HABITAT_LIGHT, 12),
  createDevice('1979012654387826689', COLLECTOR, '六尺缸管家', AQUARIUM_KEEPER, 300),
  ...Array.from({ length: 23 }, (_, i) =>
    createDevice(`19790126543878300${10 + i}`, COLLECTOR, `柜子灯${i + 1}号`, HABITAT_LIGHT, 290 - i),
  ),
]

const CONTENTS_BY_SPACE: Record<number, { pets: number[]; devices: string[] }> = {
  [BALCONY]: { pets: [1, 2], devices: ['1974410672290816001'] },
  [CAT_CORNER]: { pets: [3], devices: ['1973288016459321345'] },
  [TERRARIUM]: { pets: [4], devices: ['1972541880437428225'] },
  [TANK]: { pets: [5, 6], devices: [MAIN_TANK, BREEDING_TANK, SICK_BAY, PLANT_LIGHT] },
  5: { pets: [8], devices: [] },
  104: { pets: [], devices: ['1979012654387826689'] },
}

export const createSampleBindings = (): Binding[] =>
  Object.entries(CONTENTS_BY_SPACE).flatMap(([spaceId, { pets, devices }]) => {
    const createBinding = (objectType: BoundType) => (objectId: number | string) => ({
      id: `${objectType}-${objectId}`,
      spaceId: Number(spaceId),
      objectType,
      objectId,
    })
    return [...pets.map(createBinding(BINDING.PET)), ...devices.map(createBinding(BINDING.DEVICE))]
  })

function createShare(
  id: number,
  petSpaceId: number,
  daysOld: number,
  validDays: number,
  otherFields: Partial<Share>,
): Share {
  const createTime = Date.now() - daysOld * DAY
  return {
    id,
    petSpaceId,
    shareType: 'ACCOUNT',
    shareCode: createToken('st'),
    expireTime: createTime + validDays * DAY,
    excludeItems: [],
    recipients: [],
    createTime,
    ...otherFields,
  }
}

export const createSampleShares = (): Share[] => [
  createShare(1, TANK, 1, 180, {
    excludeItems: [{ objectType: BINDING.DEVICE, objectId: SICK_BAY }],
    recipients: [{ recipientUserId: FRIEND, acceptStatus: SHARE_STATUS.ACCEPTED }],
  }),
  createShare(2, BALCONY, 40, 7, { recipients: [{ recipientUserId: COLLECTOR, acceptStatus: SHARE_STATUS.ACCEPTED }] }),
  createShare(3, CAT_CORNER, 0.1, 7, { shareType: 'WECHAT' }),
  createShare(4, 104, 0.2, 30, { recipients: [{ recipientUserId: XIAOLIN, acceptStatus: SHARE_STATUS.PENDING }] }),
]

/**
 * Start and end of the times when the main tank was offline, in hours before last midnight. Between the second and the
 * third time it was online for only one hour, so that the chart shows a single reading between two gaps.
 */
const OUTAGES = [
  [45, 42],
  [118, 110.5],
  [109.5, 104],
  [240, 216],
]

/**
 * Creates readings of two months. The temperature changes a little each day, and `tds` drops once a week with a water
 * change.
 */
export function createSampleReadings(): AverageReadings[] {
  const midnight = new Date().setHours(0, 0, 0, 0)
  const createDeviceReadings = ({ id: deviceId, values: { temp, tds, humidity } }: Device): AverageReadings[] => {
    const createValuesOfDay = (daysAgo: number) => ({
      temp: Number(temp) + 0.9 * Math.sin(daysAgo / 3.3) + 0.3 * Math.sin(daysAgo * 1.7),
      ...(tds !== undefined && { tds: Number(tds) + ((700 - daysAgo) % 7) * 5 }),
      ...(humidity !== undefined && { humidity }),
    })
    const days = Array.from({ length: 62 }, (_, i) => ({ hoursAgo: i * 24, values: createValuesOfDay(i) }))
    const outages = (deviceId === MAIN_TANK ? OUTAGES : []).flatMap(([start, end]) => [
      { hoursAgo: start!, values: null },
      { hoursAgo: end!, values: createValuesOfDay(Math.ceil(end! / 24)) },
    ])
    return [...days, ...outages]
      .sort((first, second) => second.hoursAgo - first.hoursAgo)
      .map(({ hoursAgo, values }, i) => ({
        id: `${deviceId}-${i}`,
        deviceId,
        from: midnight - hoursAgo * HOUR,
        values,
      }))
  }
  return createSampleDevices()
    .filter(({ id }) => [MAIN_TANK, BREEDING_TANK, PLANT_LIGHT].includes(id))
    .flatMap(createDeviceReadings)
}

/** Number of log entries of yesterday, enough for more than two pages. */
const YESTERDAY_ENTRIES = 45

/**
 * Creates the log of the main tank: the daily routine of the last week, many changes of the light yesterday evening,
 * and the regular care of the two months before.
 */
export function createSampleLogs(): DeviceLog[] {
  const midnight = new Date().setHours(0, 0, 0, 0)
  // Entries that would be in the future are moved back by eight days, so that their number doesn't depend on the time.
  const moveBackIfInFuture = (time: number) => (time < Date.now() ? time : time - 8 * DAY)
  const week = [7, 6, 5, 4, 3, 2, 1, 0].flatMap((daysAgo) =>
    DAILY_ROUTINE.map(([hour, type, item, content]) => ({
      type,
      item,
      content,
      createTime: moveBackIfInFuture(midnight - daysAgo * DAY + hour * HOUR),
    })),
  )
  const dimming = Array.from({ length: YESTERDAY_ENTRIES - DAILY_ROUTINE.length }, (_, i) => ({
    type: 'WRITE_PROPERTY',
    item: 'light_brightness',
    content: `亮度：${20 + ((i * 17) % 80)}%`,
    createTime: midnight - DAY + 20 * HOUR + i * 40_000,
  }))
  const recent = [...week, ...dimming]
    .sort((a, b) => a.createTime - b.createTime)
    .map((log, index) => ({ ...log, id: index + 1 }))
  const earlier = Array.from({ length: 60 }, (_, i) => i + 2).flatMap((daysAgo) =>
    REGULAR_CARE.filter(([, , , , every]) => daysAgo % every === 0).map(([hour, type, item, content], i) => ({
      id: 10_000 + daysAgo * 10 + i,
      type,
      item,
      content,
      createTime: midnight - daysAgo * DAY + hour * HOUR,
    })),
  )
  return [...earlier.reverse(), ...recent].map((log) => ({ ...log, deviceId: MAIN_TANK }))
}

/** Care that is repeated every few days. It gives the weekly and monthly reports something to show. */
const REGULAR_CARE: [hour: number, type: string, item: string, content: string, every: number][] = [
  [7, 'INVOKE_FUNCTION', 'sunrise', '日出模式', 1],
  [10.1, 'INVOKE_FUNCTION', 'start_water_change', '自动换水', 4],
  [16.5, 'INVOKE_FUNCTION', 'start_top_off', '补水', 3],
  [20.2, 'INVOKE_FUNCTION', 'dim_light', '调节灯光，亮度：40%', 2],
  [21, 'INVOKE_FUNCTION', 'entering_continuous_operation_state', '进入持续运行，时长：30分钟', 5],
]

const DAILY_ROUTINE: [hour: number, type: string, item: string, content: string][] = [
  [7.5, 'WRITE_PROPERTY', 'light_on', '照明：开启'],
  [8.1, 'INVOKE_FUNCTION', 'execute_feeding', '喂食，份数：2'],
  [12.3, 'WRITE_PROPERTY', 'filter_gear', '过滤档位：3档'],
  [18.4, 'INVOKE_FUNCTION', 'execute_feeding', '喂食，份数：1'],
  [19, 'INVOKE_FUNCTION', 'sunset', '日落模式'],
  [22.5, 'WRITE_PROPERTY', 'light_on', '照明：关闭'],
]
