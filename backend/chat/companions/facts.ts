import type { SentMetricValue } from '../../../app/data/pets/growth'
import { BINDING, SEX } from '../../../app/data/general/codes'
import type { Store } from '../../core/store'
import { DEVICE_LOGS } from '../../devices/device-logs'
import { type Values, valuesOf } from '../../devices/device-simulation'
import { inOrderFor } from '../../devices/products'
import { varietyOf } from '../../pets/categories'
import { type KeptRecord, RECORDS } from '../../pets/growth'
import { guideTo, lineIn } from '../../pets/guides'
import type { Guide } from '../../pets/guides/guide'
import { asksFor } from '../../pets/pet-forms'
import { type Device, DEVICES, createSpaceAccess, type Pet, PETS } from '../../spaces/space-access'
import { ACCOUNTS } from '../../users/accounts'
import { kindOf } from './kinds'
import { NEEDS } from './needs'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** What is known of a companion, in words, by the names that its lines use. What is not known is missing. */
export type Facts = Partial<Record<string, string>>

const midnight = (time: number) => new Date(time).setHours(0, 0, 0, 0)
const daysBetween = (from: number, to: number) => Math.round((midnight(to) - midnight(from)) / DAY)
const timeOf = (text: string | undefined) =>
  text ? new Date(text.replace(' ', 'T')).getTime() || undefined : undefined
const clockOf = (time: number) => new Date(time).toTimeString().slice(0, 5)

/** 今天08:06, 昨天, 5天前, 3个月前 */
function ago(time: number, now: number) {
  const days = daysBetween(time, now)
  if (days <= 0) return `今天${clockOf(time)}`
  if (days === 1) return '昨天'
  return days < 60 ? `${days}天前` : `${Math.round(days / 30)}个月前`
}

function ageIn(months: number) {
  const [years, rest] = [Math.floor(months / 12), months % 12]
  return (years ? `${years}岁` : '') + (rest || !years ? `${years ? '零' : ''}${rest}个月` : '')
}

/** Some answers of the pet's form are lists; what the user has typed may only look like one. */
function listed(answer = ''): string {
  try {
    const list: unknown = JSON.parse(answer)
    return Array.isArray(list) ? list.join('、') : answer
  } catch {
    return answer
  }
}

function partOfDay(hour: number) {
  if (hour < 5) return '半夜'
  if (hour < 9) return '早上'
  if (hour < 12) return '上午'
  if (hour < 14) return '中午'
  if (hour < 18) return '下午'
  return hour < 22 ? '晚上' : '深夜'
}

/** A weight in the unit in which such an animal is weighed. */
const weightText = (kilograms: number) =>
  kilograms < 0.5 ? `${Math.round(kilograms * 1000)}克` : `${Math.round(kilograms * 100) / 100}公斤`

function kilogramsIn({ metricDataList }: KeptRecord): number {
  const { stringValue, unit } = metricDataList.find(({ metricCode }) => metricCode === 'weight') ?? {}
  return Number(stringValue) / (unit === 'g' ? 1000 : 1)
}

/** Everything that the records and the devices of its space say of a pet or plant at a time. */
export function factsOf(store: Store, pet: Pet, now = Date.now()): Facts {
  const records = store.open(RECORDS).where('petId', pet.id)
  const written = growthFacts(records, now)
  const facts: Facts = {
    ...NEEDS[kindOf(pet)],
    ...breedNeeds(pet),
    me: pet.name,
    owner: store.open(ACCOUNTS).get(pet.owner)?.nickname,
    feature: pet.feature,
    ...clockFacts(now),
    ...recordFacts(pet, now),
    ...breedFacts(pet),
    ...written,
    dewormed: daysSinceShot(records, pet.fields?.dewormed, '驱虫', now),
    vaccinated: daysSinceShot(records, pet.fields?.vaccinated, '疫苗', now),
    ...homeFacts(store, pet, now),
    // A feeder that has given nothing does not mean that nobody has.
    ...(written.mealToday && { unfed: undefined }),
  }
  return Object.fromEntries(Object.entries(facts).filter(([, value]) => value))
}

/** The form asks for the last time, and people also write down each time. */
function daysSinceShot(records: readonly KeptRecord[], answer: string | undefined, kind: string, now: number) {
  const shots = records.filter(
    ({ eventTypeCode, metricDataList }) =>
      eventTypeCode === 'vaccine' && metricDataList.some(({ stringValue }) => String(stringValue).includes(kind)),
  )
  const times = [answer, ...shots.map(({ occurredAt }) => occurredAt)].flatMap((text) => timeOf(text) ?? [])
  const past = times.filter((time) => time <= now)
  return past.length ? String(daysBetween(Math.max(...past), now)) : undefined
}

function clockFacts(now: number): Facts {
  const time = new Date(now)
  return {
    clock: clockOf(now),
    part: partOfDay(time.getHours()),
    date: `${time.getMonth() + 1}月${time.getDate()}日`,
    weekday: `星期${'日一二三四五六'[time.getDay()]}`,
    late: time.getHours() >= 23 || time.getHours() < 5 ? clockOf(now) : undefined,
  }
}

function recordFacts(pet: Pet, now: number): Facts {
  const { birthday, sex, weight, neuteredDate, foodBrand, fields = {} } = pet
  const today = new Date(now)
  const time = timeOf(birthday)
  const born = time ? new Date(time) : undefined
  const months =
    born &&
    12 * (today.getFullYear() - born.getFullYear()) +
      today.getMonth() -
      born.getMonth() -
      Number(today.getDate() < born.getDate())
  const next = born && new Date(today.getFullYear(), born.getMonth(), born.getDate())
  if (next && midnight(now) > next.getTime()) next.setFullYear(next.getFullYear() + 1)
  const toBirthday = next && daysBetween(now, next.getTime())
  const home = timeOf(fields.homeDate)
  const daysSince = (field: string) => {
    const time = timeOf(fields[field])
    return time && time < now ? String(daysBetween(time, now)) : undefined
  }
  return {
    age: months !== undefined && months >= 0 ? ageIn(months) : undefined,
    birthday: born && `${born.getMonth() + 1}月${born.getDate()}日`,
    birthdayToday: toBirthday === 0 && months ? String(Math.floor(months / 12)) : undefined,
    toBirthday: toBirthday ? String(toBirthday) : undefined,
    homeDays: home ? String(daysBetween(home, now)) : undefined,
    sex: asksFor(pet.catatoryId, 'sex') ? { [SEX.MALE]: '男孩子', [SEX.FEMALE]: '女孩子' }[sex ?? 0] : undefined,
    weight: weight ? weightText(Number(weight)) : undefined,
    neutered: fields.neutered === 'true' || neuteredDate ? '绝育过' : undefined,
    diet: foodBrand || listed(fields.food),
    character: listed(fields.character),
    coat: fields.coat,
    length: fields.length && `${fields.length}厘米`,
    walkTime: fields.walk?.slice(0, 5),
    shed: daysSince('shed'),
    repotted: daysSince('repotted'),
    likesLight: fields.light,
    waterDays: fields.waterDays,
    potSize: fields.potSize,
  }
}

const warmthOf = ({ 热点, 适温, 水温 }: Guide['facts']) => (热点 ? `热的一头${热点}，别处${适温}` : (水温 ?? 适温))

/** What the handbook says about its breed. */
function breedFacts({ varietyId }: Pet): Facts {
  const { facts = {}, origin } = guideTo(varietyId) ?? {}
  return {
    breed: varietyOf(varietyId)?.name,
    breedWarmth: warmthOf(facts),
    breedHumidity: facts.湿度,
    breedWeight: facts.体重,
    breedLife: facts.寿命,
    breedLight: facts.光照,
    breedWater: facts.浇水,
    breedOrigin: origin,
  }
}

/** The same as in `NEEDS`, for just this breed. */
function breedNeeds({ varietyId }: Pet): Facts {
  const guide = guideTo(varietyId)
  if (!guide) return {}
  const { facts } = guide
  const { 毒性, 水体, 箱长, 围栏, 笼底, 笼宽 } = facts
  const says = (...names: string[]) => names.flatMap((name) => lineIn(guide, name) ?? []).join('\n')
  const size = 水体 ?? 围栏 ?? 笼底 ?? (箱长 && `${箱长}长`) ?? (笼宽 && `${笼宽}宽`)
  const needs: Facts = {
    warmth: warmthOf(facts),
    homeSize: size?.replace('≥ ', ''),
    playTime: facts.玩耍,
    walks: facts.运动,
    watering: facts.浇水,
    waterChange: lineIn(guide, '换水'),
    newWater: lineIn(guide, '新水'),
    waterDepth: says('水深') || says('水盆'),
    hibernation: says('冬眠', '想让它冬眠', '睡在哪里'),
    papers: says('能不能养', '来历', '证明', '办证'),
    givingUp: says('养不下去') || says('别放生'),
    poison: 毒性 && `${毒性}。${says('剧毒', '毒在哪里', '猫和狗', ...(毒性.startsWith('人') ? ['孩子'] : []))}`,
  }
  return Object.fromEntries(Object.entries(needs).filter(([, figure]) => figure))
}

/** What its people have written down. */
function growthFacts(records: readonly KeptRecord[], now: number): Facts {
  const latest = new Map<string, KeptRecord>()
  const sorted = [...records].sort((a, b) => Number(a.occurredAt > b.occurredAt) - Number(a.occurredAt < b.occurredAt))
  for (const record of sorted) latest.set(record.eventTypeCode, record)

  const valuesIn = (record?: KeptRecord) =>
    Object.fromEntries(
      (record?.metricDataList ?? []).map(({ metricCode, stringValue }: SentMetricValue) => [
        metricCode,
        String(stringValue),
      ]),
    )
  const at = (code: string) => {
    const time = timeOf(latest.get(code)?.occurredAt)
    return time && time <= now ? ago(time, now) : undefined
  }
  const said = (code: string, metric: string, unit = '') => {
    const value = at(code) && valuesIn(latest.get(code))[metric]
    return value ? value + unit : undefined
  }

  const weighings = sorted.filter(({ eventTypeCode }) => eventTypeCode === 'weight')
  const [before, last] = weighings.slice(-2).map(kilogramsIn)
  const change = before && last ? Math.round((last - before) * 1000) / 1000 : 0
  const meal = [said('food', 'food'), said('food', 'amount', '克')].filter(Boolean).join('')
  const hadMealToday = at('food')?.startsWith('今天')
  const next = [valuesIn(latest.get('doctor')).next, valuesIn(latest.get('vaccine')).next]
    .map(timeOf)
    .find((time) => time && time > now)
  return {
    mealToday: hadMealToday ? meal : undefined,
    mealBefore: hadMealToday ? undefined : meal,
    mealAt: at('food'),
    mealFinished: said('food', 'finished'),
    weighedAt: at('weight'),
    weighed: said('weight', 'weight') && weightText(kilogramsIn(latest.get('weight')!)),
    heavier: change > 0 ? weightText(change) : undefined,
    lighter: change < 0 ? weightText(-change) : undefined,
    playedAt: at('play'),
    playedFor: said('play', 'minutes', '分钟'),
    toy: said('play', 'toy'),
    outAt: at('outdoor'),
    outFor: said('outdoor', 'minutes', '分钟'),
    sleptFor: said('rest', 'hours', '小时'),
    sleptIn: said('rest', 'place'),
    sleptAt: at('rest'),
    careAt: at('bath'),
    care: said('bath', 'care')?.replaceAll(',', '和'),
    doctorAt: at('doctor'),
    doctorFor: said('doctor', 'reason'),
    advice: said('doctor', 'advice'),
    shotAt: at('vaccine'),
    shot: said('vaccine', 'kind')?.replaceAll(',', '和'),
    nextVisit: next ? `${new Date(next).getMonth() + 1}月${new Date(next).getDate()}日` : undefined,
    shedAt: at('shed'),
    waterChangedAt: at('water'),
    waterShare: said('water', 'share', '%'),
    leaves: said('leaf', 'count'),
    leavesAt: at('leaf'),
    size: said('size', 'length', '厘米'),
    sizeAt: at('size'),
    moment: said('moment', 'words')?.replace(/(?<![。！？.!?])[。！？.!?]+$/, ''),
    momentAt: at('moment'),
  }
}

/** Where it lives, with whom, and what the devices there say. */
function homeFacts(store: Store, pet: Pet, now: number): Facts {
  const access = createSpaceAccess(store)
  const spaceId = access.findSpaceId(BINDING.PET, pet.id)
  if (!spaceId) return { homeless: '还没有自己的空间' }
  const space = access.requireSpace(pet.owner, spaceId)
  const residents = access.getVisibleBindings(pet.owner, space)
  const neighbours = residents
    .filter(({ objectType, objectId }) => objectType === BINDING.PET && objectId !== pet.id)
    .flatMap(({ objectId }) => store.open(PETS).get(objectId)?.name ?? [])
  const devices = inOrderFor(
    space.catatoryId,
    residents
      .filter(({ objectType }) => objectType === BINDING.DEVICE)
      .flatMap(({ objectId }) => store.open(DEVICES).get(objectId) ?? []),
  )
  const online = devices.filter(({ state }) => state === 'online')
  // Whatever measures the warmth speaks for the home, and while that is away no other stands in for it.
  const spokesman = devices.find(({ values }) => 'temp' in values) ?? devices[0]
  const away = spokesman?.state === 'online' ? undefined : spokesman
  return {
    space: space.name,
    neighbours: neighbours.slice(0, 3).join('、'),
    alone: neighbours.length ? undefined : space.name,
    ...(away ? { awayDevice: away.name, awaySince: ago(away.offlineTime, now) } : readingFacts(online, now)),
    ...feedingFacts(store, devices, now),
  }
}

function readingFacts(devices: Device[], now: number): Facts {
  const told = devices.map((device): [Device, Values] => [device, valuesOf(device, now)])
  const find = (property: string) => told.find(([, values]) => values[property] !== undefined)
  const number = (property: string) => find(property)?.[1][property] as number | undefined
  const limits = (reading: string) => {
    const values = find(reading)?.[1] ?? {}
    return [values[`low_${reading}_threshold`], values[`high_${reading}_threshold`]] as (number | undefined)[]
  }
  const judged = (reading: string): Facts => {
    const value = number(reading)
    const [low, high] = limits(reading)
    if (value === undefined) return {}
    const state = high !== undefined && value > high ? 'High' : low !== undefined && value < low ? 'Low' : 'Fine'
    return {
      [reading]: String(value),
      [reading + state]: String(value),
      ...(low !== undefined && high !== undefined && { [`${reading}Range`]: `${low}到${high}` }),
    }
  }
  const isOn = (property: string) => find(property)?.[1][property]
  const said = (property: string, yes: string, no: string) =>
    isOn(property) === undefined ? undefined : isOn(property) ? yes : no
  return {
    ...judged('temp'),
    ...judged('tds'),
    humidity: number('humidity')?.toString(),
    level: number('liquid_level')?.toString(),
    lampOn: isOn('light_on') ? String(number('light_brightness')) : undefined,
    lampOff: said('light_on', '', '关着'),
    filterOn: said('filter_on', '开着', ''),
    filterOff: said('filter_on', '', '停着'),
    heaterOn: said('heater_on', '开着', ''),
  }
}

/** What the feeders of the space have given today, by their log. */
function feedingFacts(store: Store, devices: Device[], now: number): Facts {
  const feeder = devices.find(({ values }) => 'fed_portions' in values)
  if (!feeder) return {}
  const logs = store.open(DEVICE_LOGS).where('deviceId', feeder.id)
  const today = logs
    .filter(({ createTime }) => createTime >= midnight(now) && createTime <= now)
    .filter(({ item, content }) => item === 'execute_feeding' || (item === 'manual_feed' && content.endsWith('开启')))
    .map(({ createTime, content }) => ({ createTime, portions: Number(/份数：(\d+)/.exec(content)?.[1] ?? 1) }))
  const last = today.reduce<(typeof today)[number] | undefined>(
    (latest, one) => (latest && latest.createTime > one.createTime ? latest : one),
    undefined,
  )
  return {
    feeder: feeder.name,
    portionsEver: String(valuesOf(feeder, now).fed_portions),
    ...(last && {
      fedAt: clockOf(last.createTime),
      fedPortions: String(last.portions),
      portions: String(today.reduce((sum, { portions }) => sum + portions, 0)),
    }),
    unfed: last ? undefined : feeder.name,
  }
}
