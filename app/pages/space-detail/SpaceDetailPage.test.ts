import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { DeviceState } from '../../data/devices/device'
import { emit } from '../../services/events'
import { saveLoginData } from '../../services/session'
import { storage } from '../../shell/storage'
import type { RecordedRequest } from '../../testing/backend'
import { mountPage, unmountAll } from '../../testing/mount'
import { delayed, device, FakeSocket, openHome } from './device-link/testing'
import SpaceDetailPage from './SpaceDetailPage.vue'

beforeEach(() => void saveLoginData({ userId: 1, accessToken: 'a' }))
afterEach(() => vi.unstubAllGlobals())

const SPACE = 'GET /app-api/pet/space/get'
const CONTENTS = 'GET /app-api/pet/space/getbind'
const PET = 'GET /app-api/pet/pet/get'
const gone = { code: 404, msg: '空间不存在或已被删除' }
const busy = { code: 500, msg: '' }

const space = (changes = {}) => ({ code: 0, data: { id: 7, name: '鱼缸', creator: 1, topicProp: [], ...changes } })
const living = (...ids: string[]) => ({ code: 0, data: ids.map((objectId) => ({ objectType: 2, objectId })) })

let number = 7
/** Opens the page of a space that no test has opened before. */
function open(query = '', answers: Record<string, unknown> = {}) {
  const id = String(++number)
  const home = openHome([device('a'), device('b', { state: 'offline' })])
  Object.assign(home.answers, {
    [SPACE]: space({ id }),
    [CONTENTS]: living('a', 'b'),
    'GET /app-api/iot/scene/list': { code: 0, data: [] },
    ...answers,
  })
  const { page } = mountPage(SpaceDetailPage, `/pagesG/pet-detail/pet-detail?${query || `spaceId=${id}`}`)
  function turn(name: 'hide' | 'show') {
    page.isShown = name === 'show'
    page.hooks[name].forEach((hook) => hook())
  }
  const comeBack = () => (turn('hide'), turn('show'))
  return { ...home, id, turn, comeBack }
}

const title = () => document.querySelector('h1')?.textContent
const sees = (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text))
const tap = (name: string) =>
  vi.waitFor(() => {
    const button = [...document.querySelectorAll('button')].find(
      (one) => (one.ariaLabel ?? one.textContent!.trim()) === name,
    )
    expect(button, name).toBeDefined()
    button!.click()
  })

/** For what must not happen. */
const settled = () => new Promise((done) => setTimeout(done, 50))

test.each<[string, string, Record<string, unknown>, string, string]>([
  ['a backend in trouble', '', { [SPACE]: busy }, '服务器错误', '请等待工程师修复后再试'],
  ['a space without devices', '', { [CONTENTS]: living() }, '鱼缸', '还没有添加宠物或设备'],
  ["somebody else's space", '', { [SPACE]: space({ isInvited: '1' }) }, '鱼缸', '受邀'],
  [
    'a pet without a space',
    'id=3&spaceId=7',
    { [PET]: { code: 0, data: { id: 3, name: '可乐' } } },
    '可乐',
    '绑定空间',
  ],
])('%s', async (_, query, answers, heading, text) => {
  open(query, answers)
  await sees(text)
  expect(title()).toBe(heading)
})

test('a space that was deleted elsewhere says so, and leaves the home tab', async () => {
  const { answers, comeBack, id } = open()
  await vi.waitFor(() => expect(title()).toBe('鱼缸'))
  storage.set('index_spaceList_cache', [{ id: Number(id) }, { id: 1 }])
  answers[SPACE] = gone
  comeBack()
  await sees('空间不存在或已被删除')
  expect(document.body.textContent).not.toContain('重试')
  expect(storage.get('index_spaceList_cache')).toEqual([{ id: 1 }])
})

test('a pet whose space is gone can get another', async () => {
  const pet = { id: 3, name: '可乐', catatoryId: 6, spaceId: 7 }
  const { answers, comeBack } = open('id=3', { [PET]: { code: 0, data: pet }, [SPACE]: gone })
  await sees('此空间宝贝删除或不见了')
  answers[PET] = { code: 0, data: { ...pet, spaceId: 8 } }
  answers[SPACE] = space({ id: 8, name: '新家' })
  comeBack()
  await vi.waitFor(() => expect(title()).toBe('新家'))
})

test('the page of a pet that another phone has deleted says so and leads back', async () => {
  open('id=3', { [PET]: gone })
  await sees('宠物不存在或已被删除')
  const buttons = [...document.querySelectorAll('.no-space button')].map((one) => one.textContent)
  expect(buttons).toEqual(['返回'])
})

test('the page of a pet follows it into another space, with the devices there', async () => {
  const pet = { id: 3, name: '可乐', catatoryId: 6 }
  const { answers, comeBack } = open('id=3', {
    [PET]: { code: 0, data: { ...pet, spaceId: 801 } },
    [SPACE]: ({ query }: RecordedRequest) => space({ id: query.id, name: `家${query.id}` }),
    [CONTENTS]: ({ query }: RecordedRequest) => living(...(query.spaceId === '801' ? ['a'] : [])),
  })
  const scenes = () => document.querySelector('[aria-label="智能场景"]')
  await vi.waitFor(() => expect([title(), !!scenes()]).toEqual(['家801', true]))
  answers[PET] = { code: 0, data: { ...pet, spaceId: 802 } }
  comeBack()
  await vi.waitFor(() => expect([title(), !!scenes()]).toEqual(['家802', false]))
  answers[PET] = { code: 0, data: pet }
  comeBack()
  await sees('绑定空间')
})

test('what the home tab knew stands before the first answer', async () => {
  storage.set('index_spaceList_cache', [{ id: 500, name: '客厅', topicProp: [{ property: 'temp', value: 0 }] }])
  const { answer, reply } = delayed()
  open('spaceId=500', { [SPACE]: answer })
  await vi.waitFor(() => expect(title()).toBe('客厅'))
  expect(document.querySelector('dd')?.textContent).toBe('0')
  expect(document.body.textContent).not.toContain('加载中')
  reply(0, space({ id: 500, name: '书房' }))
  await vi.waitFor(() => expect(title()).toBe('书房'))
})

test.each([['a'], [undefined]])(
  'the readings follow their device, also when the record names none (%s)',
  async (deviceId) => {
    const topicProp = [{ property: 'temp', propertyName: '水温', value: 20, deviceId }]
    const { devices, values } = open('', { [SPACE]: space({ topicProp }) })
    values.a = { temp: 21.5 }
    await vi.waitFor(() => expect(document.querySelector('dd')?.textContent).toBe('21.5'))
    // What it last said stays in sight.
    devices[0].state = 'offline'
    FakeSocket.newest.open()
    FakeSocket.newest.say('/device/tank/a/offline', {})
    await vi.waitFor(() => expect(document.querySelector('.old dd')?.textContent).toBe('21.5'))
  },
)

test('a space that was open before begins with what was known', async () => {
  // The card of scenes stands only where there are devices.
  const cards = () => document.querySelectorAll('[aria-label="智能场景"]')
  const { id } = open()
  await vi.waitFor(() => expect(cards()).toHaveLength(1))
  const slow = delayed().answer
  open(`spaceId=${id}`, { [SPACE]: slow, [CONTENTS]: slow })
  await vi.waitFor(() => expect(cards()).toHaveLength(2))
  expect(document.querySelectorAll('h1')[1].textContent).toBe('鱼缸')
})

describe('alarms that nobody heard', () => {
  const NOTICES = 'GET /app-api/system/notify-message/my-page'
  const HOUR = 3_600_000
  const events = [
    { id: 'water_leak', name: '漏水告警', level: 'emergency' },
    { id: 'over_temperature', name: '水温过高', level: 'warning' },
    { id: 'over_tds', name: '水质变差', level: 'warning' },
    { id: 'device_offline', name: '已离线', level: 'warning' },
  ]
  /** What the notice centre has; the phone's clock is an hour ahead. */
  const noticed = (...notices: [deed: string, hours: number, readStatus?: boolean][]) => {
    const now = Date.now() - HOUR
    const list = notices.map(([deed, hours, readStatus]) => ({ deed, createTime: now - hours * HOUR, readStatus }))
    return { code: 0, data: { list, total: list.length, now } }
  }
  async function listen() {
    await vi.waitFor(() => expect(FakeSocket.newest?.readyState).toBe(0))
    FakeSocket.newest.open()
  }
  async function openAlarming(list: unknown, query = '', state: DeviceState = 'online') {
    const page = open(query, {
      [CONTENTS]: living('a'),
      [NOTICES]: list,
      'GET /app-api/iot/device/instance/a/detail': {
        code: 0,
        data: device('a', { productId: 'alarming', state }),
      },
      'GET /app-api/iot/device/product/alarming': { code: 0, data: { metadata: { properties: [], events } } },
    })
    page.devices[0].state = state
    await listen()
    return page
  }
  const popups = () => [...document.querySelectorAll('.notices article')].map((one) => one.textContent!.trim())
  /** Soon: by itself each leaves after six seconds. */
  const shows = (...texts: string[]) => vi.waitFor(() => expect(popups()).toEqual(texts), 3000)

  test('pop up on return, the gravest first, unless they are old, read or told', async () => {
    const { answers, calls, turn } = await openAlarming(noticed())
    const asked = (times: number) =>
      vi.waitFor(() => expect(calls.filter(({ path }) => NOTICES.endsWith(path))).toHaveLength(times))
    await asked(1)
    turn('hide')
    // The page may be hidden by another, while its socket goes on.
    FakeSocket.newest.say('/device/alarming/a/message/event/over_tds', { eventId: 'over_tds', data: { tds: 600 } })
    answers[NOTICES] = busy
    turn('show')
    await listen()
    await asked(2)
    turn('hide')
    answers[NOTICES] = noticed(
      ['a over_tds', 0],
      ['a over_temperature', 2],
      ['a water_leak', 23],
      ['a device_offline', 3],
      ['z water_leak', 1],
      ['a low_temp_threshold', 1],
    )
    turn('show')
    await listen()
    await shows(
      '紧急告警[设备a] 漏水告警 23小时前',
      '警告[设备a] 水温过高 2小时前',
      '警告[设备a] 水质变差 | Tds: 600 ppm 刚刚',
    )
  })

  test.each<[string, [string, number, boolean?]]>([
    ['was read in the notice centre', ['a water_leak', 1, true]],
    ['is older than a day', ['a water_leak', 25]],
    ['is of a device that is back', ['a device_offline', 1]],
  ])('one that %s does not pop up', async (_, notice) => {
    await openAlarming(noticed(['a over_tds', 1], notice))
    await shows('警告[设备a] 水质变差 1小时前')
  })

  test('pop up when the space is opened, once, whatever a clock that was ahead has left', async () => {
    const list = noticed(['a water_leak', 5])
    const earlier = { deviceName: '设备a', eventId: 'water_leak', timestamp: Date.now() + HOUR }
    storage.set(`messageQueue_${number + 1}`, [earlier])
    const { id } = await openAlarming(list)
    await shows('紧急告警[设备a] 漏水告警 5小时前')
    const { calls } = await openAlarming(list, `spaceId=${id}`)
    await vi.waitFor(() => expect(calls.some(({ path }) => NOTICES.endsWith(path))).toBe(true))
    await settled()
    expect(popups()).toHaveLength(1)
  })

  test('one that came while the page was hidden pops up on the next visit, if it did not before', async () => {
    const { id, turn } = await openAlarming(noticed(['a over_tds', 1]))
    await shows('警告[设备a] 水质变差 1小时前')
    turn('hide')
    FakeSocket.newest.say('/device/alarming/a/message/event/water_leak', { eventId: 'water_leak' })
    unmountAll()
    await openAlarming(noticed(), `spaceId=${id}`)
    await shows('紧急告警[设备a] 漏水告警 刚刚')
  })

  test('a device that is away is missed until it is back', async () => {
    await openAlarming(noticed(['a device_offline', 1]), '', 'offline')
    await shows('警告[设备a] 已离线 1小时前')
    FakeSocket.newest.say('/device/alarming/a/online', {})
    await shows()
  })
})

test('trouble on return leaves the last truth, and an overtaken answer changes nothing', async () => {
  const { answers, comeBack, calls } = open()
  await vi.waitFor(() => expect(title()).toBe('鱼缸'))
  answers[SPACE] = busy
  comeBack()
  await vi.waitFor(() => expect(calls.filter(({ path }) => path.endsWith('space/get'))).toHaveLength(2))
  await settled()
  expect(title()).toBe('鱼缸')
  const { answer, reply } = delayed()
  answers[SPACE] = answer
  comeBack()
  comeBack()
  await vi.waitFor(() => reply(1, space({ name: '新名字' })))
  await vi.waitFor(() => expect(title()).toBe('新名字'))
  reply(0, space({ name: '旧名字' }))
  await settled()
  expect(title()).toBe('新名字')
})

test('of the devices only those that may no longer be read leave the page', async () => {
  const { answers, id } = open()
  const listed = () => [...document.querySelectorAll('[aria-label="空间设备列表"] li b')].map((one) => one.textContent)
  await tap('更多')
  await tap('空间设备')
  await vi.waitFor(() => expect(listed()).toEqual(['设备a', '设备b', '绑定设备']))
  answers['GET /app-api/iot/device/instance/a/detail'] = { code: 404, msg: '设备不存在或已解绑' }
  answers['GET /app-api/iot/device/instance/b/detail'] = new TypeError('dead network')
  emit('reloadPetDetail', { spaceId: Number(id) })
  await tap('更多')
  await tap('空间设备')
  await vi.waitFor(() => expect(listed()).toEqual(['设备b', '绑定设备']))
})

test.each([
  [SPACE, space()],
  [CONTENTS, living('a')],
  ['GET /app-api/iot/device/instance/a/detail', { code: 0, data: device('a') }],
])('%s is asked again when its answer was lost on the way', async (call, answer) => {
  const replies = [new TypeError('dead network'), answer]
  open('', { [CONTENTS]: living('a'), [call]: () => replies.shift() })
  await vi.waitFor(() => expect(document.querySelector('[aria-label="智能场景"]')).toBeTruthy(), 3000)
})

test('a reload for another page tells whether it worked', async () => {
  const { answers, comeBack, id } = open()
  await vi.waitFor(() => expect(title()).toBe('鱼缸'))
  emit('reloadPetDetail', { petId: id })
  emit('reloadPetDetail', { spaceId: Number(id) })
  // The page that changed something closes, and this one asks once more by itself.
  comeBack()
  await sees('刷新成功')
  answers[CONTENTS] = busy
  emit('reloadPetDetail', { spaceId: id })
  await sees('刷新失败')
})

test('a long id is unbound as it is', async () => {
  const { calls } = open('spaceId=1960163782781816833', {
    [SPACE]: space({ id: '1960163782781816833' }),
    'DELETE /app-api/pet/space/deleteBind': { code: 0 },
  })
  await tap('更多')
  await tap('空间设备')
  await tap('解绑')
  await vi.waitFor(() =>
    expect(calls.find(({ method }) => method === 'DELETE')?.body).toEqual({
      spaceId: '1960163782781816833',
      objectId: 'a',
      objectType: 2,
    }),
  )
})

test('a refused mark goes back to what it was', async () => {
  const { answers } = open('', { [SPACE]: space({ isFavorite: 1 }) })
  const star = () => document.querySelector('[aria-label="收藏"]')?.ariaPressed
  await vi.waitFor(() => expect(star()).toBe('true'))
  const { answer, reply } = delayed()
  answers[`POST /app-api/pet/space/${number}/favorite`] = answer
  await tap('收藏')
  await vi.waitFor(() => expect(star()).toBe('false'))
  reply(0, { code: 1001, msg: '收藏太多了' })
  await sees('收藏太多了')
  expect(star()).toBe('true')
})
