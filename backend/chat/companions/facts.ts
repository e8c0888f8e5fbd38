import type { SentMetricValue } from '../../../app/data/pets/growth'
import { BINDING, SEX } from '../../../app/data/general/codes'
import type { Store } from '../../core/store'
import { DEVICE_LOGS } from '../../devices/device-logs'
import { type DeviceValues, getDeviceValues } from '../../devices/device-simulation'
import { sortForCategory } from '../../devices/products'
import { findBreed } from '../../pets/categories'
import { type StoredGrowthRecord, GROWTH_RECORDS } from '../../pets/growth'
import { findGuide, findGuideText } from '../../pets/guides'
import type { Guide } from '../../pets/guides/guide'
import { hasFormQuestion } from '../../pets/pet-forms'
import { type Device, DEVICES, createSpaceAccess, type Pet, PETS } from '../../spaces/space-access'
import { ACCOUNTS } from '../../users/accounts'
import { getCompanionKind } from './kinds'
import { NEEDS_BY_KIND } from './needs'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/**
 * Facts about a companion, as texts. Each key is the name of a placeholder in the companions' lines. Unknown facts are
 * missing.
 */
export type Facts = Partial<Record<string, string>>

const getStartOfDay = (time: number) => new Date(time).setHours(0, 0, 0, 0)
const countDaysBetween = (from: number, to: number) => Math.round((getStartOfDay(to) - getStartOfDay(from)) / DAY)
const parseTime = (text: string | undefined) =>
  text ? new Date(text.replace(' ', 'T')).getTime() || undefined : undefined
const formatTimeOfDay = (time: number) => new Date(time).toTimeString().slice(0, 5)

/** Formats a past time as 今天08:06, 昨天, 5天前 or 3个月前. */
function formatTimeAgo(time: number, now: number) {
  const days = countDaysBetween(time, now)
  if (days <= 0) return `今天${formatTimeOfDay(time)}`
  if (days === 1) return '昨天'
  return days < 60 ? `${days}天前` : `${Math.round(days / 30)}个月前`
}

function formatAge(months: number) {
  const [years, rest] = [Math.floor(months / 12), months % 12]
  return (years ? `${years}岁` : '') + (rest || !years ? `${years ? '零' : ''}${rest}个月` : '')
}

/**
 * Formats a value from the form of a pet. Some values are JSON lists, but a text of the user may also begin like one.
 */
function formatPetFormValue(value = ''): string {
  try {
    const list: unknown = JSON.parse(value)
    return Array.isArray(list) ? list.join('、') : value
  } catch {
    return value
  }
}

function formatPartOfDay(hour: number) {
  if (hour < 5) return '半夜'
  if (hour < 9) return '早上'
  if (hour < 12) return '上午'
  if (hour < 14) return '中午'
  if (hour < 18) return '下午'
  return hour < 22 ? '晚上' : '深夜'
}

/** Formats a weight in grams for small animals and in kilograms for others. */
const formatWeight = (kilograms: number) =>
  kilograms < 0.5 ? `${Math.round(kilograms * 1000)}克` : `${Math.round(kilograms * 100) / 100}公斤`

function getKilograms({ metricDataList }: StoredGrowthRecord): number {
  const { stringValue, unit } = metricDataList.find(({ metricCode }) => metricCode === 'weight') ?? {}
  return Number(stringValue) / (unit === 'g' ? 1000 : 1)
}

/** Collects all facts about a pet or plant at a time, from its records, its guide and the devices in its space. */
export function getPetFacts(store: Store, pet: Pet, now = Date.now()): Facts {
  const records = store.open(GROWTH_RECORDS).where('petId', pet.id)
  const growthFacts = getGrowthFacts(records, now)
  const facts: Facts = {
    ...NEEDS_BY_KIND[getCompanionKind(pet)],
    ...getBreedNeeds(pet),
    me: pet.name,
    owner: store.open(ACCOUNTS).get(pet.owner)?.nickname,
    feature: pet.feature,
    ...getTimeFacts(now),
    ...getProfileFacts(pet, now),
    ...getBreedFacts(pet),
    ...growthFacts,
    dewormed: getDaysSinceTreatment(records, pet.fields?.dewormed, '驱虫', now),
    vaccinated: getDaysSinceTreatment(records, pet.fields?.vaccinated, '疫苗', now),
    ...getSpaceFacts(store, pet, now),
    // If a meal was recorded today, the companion doesn't say that the feeder has given nothing.
    ...(growthFacts.mealToday && { unfed: undefined }),
  }
  return Object.fromEntries(Object.entries(facts).filter(([, value]) => value))
}

/**
 * Returns the days since the last deworming or vaccination. The date can be in the pet's form or in a growth record.
 */
function getDaysSinceTreatment(
  records: readonly StoredGrowthRecord[],
  formDate: string | undefined,
  treatment: string,
  now: number,
) {
  const treatments = records.filter(
    ({ eventTypeCode, metricDataList }) =>
      eventTypeCode === 'vaccine' && metricDataList.some(({ stringValue }) => String(stringValue).includes(treatment)),
  )
  const times = [formDate, ...treatments.map(({ occurredAt }) => occurredAt)].flatMap((text) => parseTime(text) ?? [])
  const past = times.filter((time) => time <= now)
  return past.length ? String(countDaysBetween(Math.max(...past), now)) : undefined
}

function getTimeFacts(now: number): Facts {
  const date = new Date(now)
  return {
    clock: formatTimeOfDay(now),
    part: formatPartOfDay(date.getHours()),
    date: `${date.getMonth() + 1}月${date.getDate()}日`,
    weekday: `星期${'日一二三四五六'[date.getDay()]}`,
    late: date.getHours() >= 23 || date.getHours() < 5 ? formatTimeOfDay(now) : undefined,
  }
}

function getProfileFacts(pet: Pet, now: number): Facts {
  const { birthday, sex, weight, neuteredDate, foodBrand, fields = {} } = pet
  const today = new Date(now)
  const birthTime = parseTime(birthday)
  const birthDate = birthTime ? new Date(birthTime) : undefined
  const months =
    birthDate &&
    12 * (today.getFullYear() - birthDate.getFullYear()) +
      today.getMonth() -
      birthDate.getMonth() -
      Number(today.getDate() < birthDate.getDate())
  const nextBirthday = birthDate && new Date(today.getFullYear(), birthDate.getMonth(), birthDate.getDate())
  if (nextBirthday && getStartOfDay(now) > nextBirthday.getTime())
    nextBirthday.setFullYear(nextBirthday.getFullYear() + 1)
  const toBirthday = nextBirthday && countDaysBetween(now, nextBirthday.getTime())
  const homeTime = parseTime(fields.homeDate)
  const getDaysSinceFormDate = (field: string) => {
    const time = parseTime(fields[field])
    return time && time < now ? String(countDaysBetween(time, now)) : undefined
  }
  return {
    age: months !== undefined && months >= 0 ? formatAge(months) : undefined,
    birthday: birthDate && `${birthDate.getMonth() + 1}月${birthDate.getDate()}日`,
    birthdayToday: toBirthday === 0 && months ? String(Math.floor(months / 12)) : undefined,
    toBirthday: toBirthday ? String(toBirthday) : undefined,
    homeDays: homeTime ? String(countDaysBetween(homeTime, now)) : undefined,
    sex: hasFormQuestion(pet.catatoryId, 'sex')
      ? { [SEX.MALE]: '男孩子', [SEX.FEMALE]: '女孩子' }[sex ?? 0]
      : undefined,
    weight: weight ? formatWeight(Number(weight)) : undefined,
    neutered: fields.neutered === 'true' || neuteredDate ? '绝育过' : undefined,
    diet: foodBrand || formatPetFormValue(fields.food),
    character: formatPetFormValue(fields.character),
    coat: fields.coat,
    length: fields.length && `${fields.length}厘米`,
    walkTime: fields.walk?.slice(0, 5),
    shed: getDaysSinceFormDate('shed'),
    repotted: getDaysSinceFormDate('repotted'),
    likesLight: fields.light,
    waterDays: fields.waterDays,
    potSize: fields.potSize,
  }
}

const formatIdealTemperature = ({ 热点, 适温, 水温 }: Guide['facts']) =>
  热点 ? `热的一头${热点}，别处${适温}` : (水温 ?? 适温)

/** Returns facts from the guide to the breed. */
function getBreedFacts({ varietyId }: Pet): Facts {
  const { facts = {}, origin } = findGuide(varietyId) ?? {}
  return {
    breed: findBreed(varietyId)?.name,
    breedWarmth: formatIdealTemperature(facts),
    breedHumidity: facts.湿度,
    breedWeight: facts.体重,
    breedLife: facts.寿命,
    breedLight: facts.光照,
    breedWater: facts.浇水,
    breedOrigin: origin,
  }
}

/** Returns the needs of the breed from its guide. They replace those of its kind in `NEEDS_BY_KIND`. */
function getBreedNeeds({ varietyId }: Pet): Facts {
  const guide = findGuide(varietyId)
  if (!guide) return {}
  const { facts } = guide
  const { 毒性, 水体, 箱长, 围栏, 笼底, 笼宽 } = facts
  const getTextsFromGuide = (...names: string[]) => names.flatMap((name) => findGuideText(guide, name) ?? []).join('\n')
  const size = 水体 ?? 围栏 ?? 笼底 ?? (箱长 && `${箱长}长`) ?? (笼宽 && `${笼宽}宽`)
  const needs: Facts = {
    warmth: formatIdealTemperature(facts),
    homeSize: size?.replace('≥ ', ''),
    playTime: facts.玩耍,
    walks: facts.运动,
    watering: facts.浇水,
    waterChange: findGuideText(guide, '换水'),
    newWater: findGuideText(guide, '新水'),
    waterDepth: getTextsFromGuide('水深') || getTextsFromGuide('水盆'),
    hibernation: getTextsFromGuide('冬眠', '想让它冬眠', '睡在哪里'),
    papers: getTextsFromGuide('能不能养', '来历', '证明', '办证'),
    givingUp: getTextsFromGuide('养不下去') || getTextsFromGuide('别放生'),
    poison:
      毒性 && `${毒性}。${getTextsFromGuide('剧毒', '毒在哪里', '猫和狗', ...(毒性.startsWith('人') ? ['孩子'] : []))}`,
  }
  return Object.fromEntries(Object.entries(needs).filter(([, value]) => value))
}

/** Returns facts from the growth records, which the user has written. */
function getGrowthFacts(records: readonly StoredGrowthRecord[], now: number): Facts {
  const latestByType = new Map<string, StoredGrowthRecord>()
  const sorted = [...records].sort((a, b) => Number(a.occurredAt > b.occurredAt) - Number(a.occurredAt < b.occurredAt))
  for (const record of sorted) latestByType.set(record.eventTypeCode, record)

  const getMetricValues = (record?: StoredGrowthRecord) =>
    Object.fromEntries(
      (record?.metricDataList ?? []).map(({ metricCode, stringValue }: SentMetricValue) => [
        metricCode,
        String(stringValue),
      ]),
    )
  const formatTimeOfLatestRecord = (recordType: string) => {
    const time = parseTime(latestByType.get(recordType)?.occurredAt)
    return time && time <= now ? formatTimeAgo(time, now) : undefined
  }
  const formatLatestValue = (recordType: string, metric: string, unit = '') => {
    const value = formatTimeOfLatestRecord(recordType) && getMetricValues(latestByType.get(recordType))[metric]
    return value ? value + unit : undefined
  }

  const weighings = sorted.filter(({ eventTypeCode }) => eventTypeCode === 'weight')
  const [previousWeight, lastWeight] = weighings.slice(-2).map(getKilograms)
  const weightChange = previousWeight && lastWeight ? Math.round((lastWeight - previousWeight) * 1000) / 1000 : 0
  const meal = [formatLatestValue('food', 'food'), formatLatestValue('food', 'amount', '克')].filter(Boolean).join('')
  const hadMealToday = formatTimeOfLatestRecord('food')?.startsWith('今天')
  const nextVisitTime = [
    getMetricValues(latestByType.get('doctor')).next,
    getMetricValues(latestByType.get('vaccine')).next,
  ]
    .map(parseTime)
    .find((time) => time && time > now)
  return {
    mealToday: hadMealToday ? meal : undefined,
    mealBefore: hadMealToday ? undefined : meal,
    mealAt: formatTimeOfLatestRecord('food'),
    mealFinished: formatLatestValue('food', 'finished'),
    weighedAt: formatTimeOfLatestRecord('weight'),
    weighed: formatLatestValue('weight', 'weight') && formatWeight(getKilograms(latestByType.get('weight')!)),
    heavier: weightChange > 0 ? formatWeight(weightChange) : undefined,
    lighter: weightChange < 0 ? formatWeight(-weightChange) : undefined,
    playedAt: formatTimeOfLatestRecord('play'),
    playedFor: formatLatestValue('play', 'minutes', '分钟'),
    toy: formatLatestValue('play', 'toy'),
    outAt: formatTimeOfLatestRecord('outdoor'),
    outFor: formatLatestValue('outdoor', 'minutes', '分钟'),
    sleptFor: formatLatestValue('rest', 'hours', '小时'),
    sleptIn: formatLatestValue('rest', 'place'),
    sleptAt: formatTimeOfLatestRecord('rest'),
    careAt: formatTimeOfLatestRecord('bath'),
    care: formatLatestValue('bath', 'care')?.replaceAll(',', '和'),
    doctorAt: formatTimeOfLatestRecord('doctor'),
    doctorFor: formatLatestValue('doctor', 'reason'),
    advice: formatLatestValue('doctor', 'advice'),
    shotAt: formatTimeOfLatestRecord('vaccine'),
    shot: formatLatestValue('vaccine', 'kind')?.replaceAll(',', '和'),
    nextVisit: nextVisitTime
      ? `${new Date(nextVisitTime).getMonth() + 1}月${new Date(nextVisitTime).getDate()}日`
      : undefined,
    shedAt: formatTimeOfLatestRecord('shed'),
    waterChangedAt: formatTimeOfLatestRecord('water'),
    waterShare: formatLatestValue('water', 'share', '%'),
    leaves: formatLatestValue('leaf', 'count'),
    leavesAt: formatTimeOfLatestRecord('leaf'),
    size: formatLatestValue('size', 'length', '厘米'),
    sizeAt: formatTimeOfLatestRecord('size'),
    moment: formatLatestValue('moment', 'words')?.replace(/(?<![。！？.!?])[。！？.!?]+$/, ''),
    momentAt: formatTimeOfLatestRecord('moment'),
  }
}

/** Returns facts about the space of a pet: its name, other pets and the values of its devices. */
function getSpaceFacts(store: Store, pet: Pet, now: number): Facts {
  const access = createSpaceAccess(store)
  const spaceId = access.findSpaceId(BINDING.PET, pet.id)
  if (!spaceId) return { homeless: '还没有自己的空间' }
  const space = access.requireSpace(pet.owner, spaceId)
  const bindings = access.getVisibleBindings(pet.owner, space)
  const neighbours = bindings
    .filter(({ objectType, objectId }) => objectType === BINDING.PET && objectId !== pet.id)
    .flatMap(({ objectId }) => store.open(PETS).get(objectId)?.name ?? [])
  const devices = sortForCategory(
    space.catatoryId,
    bindings
      .filter(({ objectType }) => objectType === BINDING.DEVICE)
      .flatMap(({ objectId }) => store.open(DEVICES).get(objectId) ?? []),
  )
  const onlineDevices = devices.filter(({ state }) => state === 'online')
  // The device that measures the temperature is the main one. If it is offline, no values from other devices are used
  // instead.
  const mainDevice = devices.find(({ values }) => 'temp' in values) ?? devices[0]
  const offlineDevice = mainDevice?.state === 'online' ? undefined : mainDevice
  return {
    space: space.name,
    neighbours: neighbours.slice(0, 3).join('、'),
    alone: neighbours.length ? undefined : space.name,
    ...(offlineDevice
      ? { awayDevice: offlineDevice.name, awaySince: formatTimeAgo(offlineDevice.offlineTime, now) }
      : getDeviceFacts(onlineDevices, now)),
    ...getFeedingFacts(store, devices, now),
  }
}

function getDeviceFacts(devices: Device[], now: number): Facts {
  const valuesByDevice = devices.map((device): [Device, DeviceValues] => [device, getDeviceValues(device, now)])
  const findDeviceWith = (property: string) => valuesByDevice.find(([, values]) => values[property] !== undefined)
  const findNumericValue = (property: string) => findDeviceWith(property)?.[1][property] as number | undefined
  /** Returns the lowest and the highest value at which a sensor reports no alarm. */
  const getSensorLimits = (property: string) => {
    const values = findDeviceWith(property)?.[1] ?? {}
    return [values[`low_${property}_threshold`], values[`high_${property}_threshold`]] as (number | undefined)[]
  }
  const getSensorFacts = (property: string): Facts => {
    const value = findNumericValue(property)
    const [low, high] = getSensorLimits(property)
    if (value === undefined) return {}
    const state = high !== undefined && value > high ? 'High' : low !== undefined && value < low ? 'Low' : 'Fine'
    return {
      [property]: String(value),
      [property + state]: String(value),
      ...(low !== undefined && high !== undefined && { [`${property}Range`]: `${low}到${high}` }),
    }
  }
  const isSwitchedOn = (property: string) => findDeviceWith(property)?.[1][property]
  const describeSwitch = (property: string, textIfOn: string, textIfOff: string) =>
    isSwitchedOn(property) === undefined ? undefined : isSwitchedOn(property) ? textIfOn : textIfOff
  return {
    ...getSensorFacts('temp'),
    ...getSensorFacts('tds'),
    humidity: findNumericValue('humidity')?.toString(),
    level: findNumericValue('liquid_level')?.toString(),
    lampOn: isSwitchedOn('light_on') ? String(findNumericValue('light_brightness')) : undefined,
    lampOff: describeSwitch('light_on', '', '关着'),
    filterOn: describeSwitch('filter_on', '开着', ''),
    filterOff: describeSwitch('filter_on', '', '停着'),
    heaterOn: describeSwitch('heater_on', '开着', ''),
  }
}

/** Returns facts about what the feeder in the space has given today, according to its log. */
function getFeedingFacts(store: Store, devices: Device[], now: number): Facts {
  const feeder = devices.find(({ values }) => 'fed_portions' in values)
  if (!feeder) return {}
  const logs = store.open(DEVICE_LOGS).where('deviceId', feeder.id)
  const todaysFeedings = logs
    .filter(({ createTime }) => createTime >= getStartOfDay(now) && createTime <= now)
    .filter(({ item, content }) => item === 'execute_feeding' || (item === 'manual_feed' && content.endsWith('开启')))
    .map(({ createTime, content }) => ({ createTime, portions: Number(/份数：(\d+)/.exec(content)?.[1] ?? 1) }))
  const lastFeeding = todaysFeedings.reduce<(typeof todaysFeedings)[number] | undefined>(
    (latest, feeding) => (latest && latest.createTime > feeding.createTime ? latest : feeding),
    undefined,
  )
  return {
    feeder: feeder.name,
    portionsEver: String(getDeviceValues(feeder, now).fed_portions),
    ...(lastFeeding && {
      fedAt: formatTimeOfDay(lastFeeding.createTime),
      fedPortions: String(lastFeeding.portions),
      portions: String(todaysFeedings.reduce((sum, { portions }) => sum + portions, 0)),
    }),
    unfed: lastFeeding ? undefined : feeder.name,
  }
}
