import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { DeviceState } from '../../data/devices/device'
import { emit } from '../../services/events'
import { saveLoginData } from '../../services/session'
import { storage } from '../../shell/storage'
import type { RecordedRequest } from '../../testing/backend'
import { mountPage, unmountAll } from '../../testing/mount'
import { createDelayedReplies, createDeviceRecord, FakeDeviceSocket, createTestSpace } from './device-link/testing'
import SpaceDetailPage from './SpaceDetailPage.vue'

beforeEach(() => void saveLoginData({ userId: 1, accessToken: 'a' }))
afterEach(() => vi.unstubAllGlobals())

const SPACE = 'GET /app-api/pet/space/get'
const CONTENTS = 'GET /app-api/pet/space/getbind'
const PET = 'GET /app-api/pet/pet/get'
const DELETED_REPLY = { code: 404, msg: '空间不存在或已被删除' }
const ERROR_REPLY = { code: 500, msg: '' }

const createSpaceReply = (changes = {}) => ({
  code: 0,
  data: { id: 7, name: '鱼缸', creator: 1, topicProp: [], ...changes },
})
const createContentsReply = (...ids: string[]) => ({
  code: 0,
  data: ids.map((objectId) => ({ objectType: 2, objectId })),
})

let lastSpaceId = 7
/** Opens the page of a space with a new id, so that nothing is cached from other tests. */
function open(query = '', replies: Record<string, unknown> = {}) {
  const id = String(++lastSpaceId)
  const testSpace = createTestSpace([createDeviceRecord('a'), createDeviceRecord('b', { state: 'offline' })])
  Object.assign(testSpace.replies, {
    [SPACE]: createSpaceReply({ id }),
    [CONTENTS]: createContentsReply('a', 'b'),
    'GET /app-api/iot/scene/list': { code: 0, data: [] },
    ...replies,
  })
  const { page } = mountPage(SpaceDetailPage, `/pagesG/pet-detail/pet-detail?${query || `spaceId=${id}`}`)
  function changeVisibility(name: 'onHide' | 'onShow') {
    page.isShown = name === 'onShow'
    page.hooks[name].forEach((hook) => hook())
  }
  const hideAndShow = () => (changeVisibility('onHide'), changeVisibility('onShow'))
  return { ...testSpace, id, changeVisibility, hideAndShow }
}

const getTitle = () => document.querySelector('h1')?.textContent
const waitForText = (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text))
const tapButton = (name: string) =>
  vi.waitFor(() => {
    const button = [...document.querySelectorAll('button')].find(
      (button) => (button.ariaLabel ?? button.textContent!.trim()) === name,
    )
    expect(button, name).toBeDefined()
    button!.click()
  })

/** Waits a moment, to check that something does not happen. */
const waitAMoment = () => new Promise((done) => setTimeout(done, 50))

test.each<[string, string, Record<string, unknown>, string, string]>([
  ['an error of the backend', '', { [SPACE]: ERROR_REPLY }, '服务器错误', '请等待工程师修复后再试'],
  ['a space without devices', '', { [CONTENTS]: createContentsReply() }, '鱼缸', '还没有添加宠物或设备'],
  ['a space of another user', '', { [SPACE]: createSpaceReply({ isInvited: '1' }) }, '鱼缸', '受邀'],
  [
    'a pet without a space',
    'id=3&spaceId=7',
    { [PET]: { code: 0, data: { id: 3, name: '可乐' } } },
    '可乐',
    '绑定空间',
  ],
])('shows %s', async (_, query, replies, heading, text) => {
  open(query, replies)
  await waitForText(text)
  expect(getTitle()).toBe(heading)
})

test('shows that a space was deleted on another phone, and removes it from the home tab', async () => {
  const { replies, hideAndShow, id } = open()
  await vi.waitFor(() => expect(getTitle()).toBe('鱼缸'))
  storage.set('index_spaceList_cache', [{ id: Number(id) }, { id: 1 }])
  replies[SPACE] = DELETED_REPLY
  hideAndShow()
  await waitForText('空间不存在或已被删除')
  expect(document.body.textContent).not.toContain('重试')
  expect(storage.get('index_spaceList_cache')).toEqual([{ id: 1 }])
})

test('shows the new space of a pet after the old one was deleted', async () => {
  const pet = { id: 3, name: '可乐', catatoryId: 6, spaceId: 7 }
  const { replies, hideAndShow } = open('id=3', { [PET]: { code: 0, data: pet }, [SPACE]: DELETED_REPLY })
  await waitForText('此空间宝贝删除或不见了')
  replies[PET] = { code: 0, data: { ...pet, spaceId: 8 } }
  replies[SPACE] = createSpaceReply({ id: 8, name: '新家' })
  hideAndShow()
  await vi.waitFor(() => expect(getTitle()).toBe('新家'))
})

test('shows that a pet was deleted on another phone, with a button to go back', async () => {
  open('id=3', { [PET]: DELETED_REPLY })
  await waitForText('宠物不存在或已被删除')
  const buttons = [...document.querySelectorAll('.no-space button')].map((button) => button.textContent)
  expect(buttons).toEqual(['返回'])
})

test('shows the devices of the new space when a pet has moved to another space', async () => {
  const pet = { id: 3, name: '可乐', catatoryId: 6 }
  const { replies, hideAndShow } = open('id=3', {
    [PET]: { code: 0, data: { ...pet, spaceId: 801 } },
    [SPACE]: ({ query }: RecordedRequest) => createSpaceReply({ id: query.id, name: `家${query.id}` }),
    [CONTENTS]: ({ query }: RecordedRequest) => createContentsReply(...(query.spaceId === '801' ? ['a'] : [])),
  })
  const scenes = () => document.querySelector('[aria-label="智能场景"]')
  await vi.waitFor(() => expect([getTitle(), !!scenes()]).toEqual(['家801', true]))
  replies[PET] = { code: 0, data: { ...pet, spaceId: 802 } }
  hideAndShow()
  await vi.waitFor(() => expect([getTitle(), !!scenes()]).toEqual(['家802', false]))
  replies[PET] = { code: 0, data: pet }
  hideAndShow()
  await waitForText('绑定空间')
})

test('shows the data of the home tab until the backend replies', async () => {
  storage.set('index_spaceList_cache', [{ id: 500, name: '客厅', topicProp: [{ property: 'temp', value: 0 }] }])
  const { waitForReply, sendReply } = createDelayedReplies()
  open('spaceId=500', { [SPACE]: waitForReply })
  await vi.waitFor(() => expect(getTitle()).toBe('客厅'))
  expect(document.querySelector('dd')?.textContent).toBe('0')
  expect(document.body.textContent).not.toContain('加载中')
  sendReply(0, createSpaceReply({ id: 500, name: '书房' }))
  await vi.waitFor(() => expect(getTitle()).toBe('书房'))
})

test.each([['a'], [undefined]])(
  'updates readings from their device, also if the record does not name it (%s)',
  async (deviceId) => {
    const topicProp = [{ property: 'temp', propertyName: '水温', value: 20, deviceId }]
    const { devices, values } = open('', { [SPACE]: createSpaceReply({ topicProp }) })
    values.a = { temp: 21.5 }
    await vi.waitFor(() => expect(document.querySelector('dd')?.textContent).toBe('21.5'))
    // The last value of an offline device stays visible.
    devices[0].state = 'offline'
    FakeDeviceSocket.newest.acceptConnection()
    FakeDeviceSocket.newest.receiveMessage('/device/tank/a/offline', {})
    await vi.waitFor(() => expect(document.querySelector('.old dd')?.textContent).toBe('21.5'))
  },
)

test('shows cached data when a space is opened again', async () => {
  // The card with the scenes is only shown if the space has devices.
  const cards = () => document.querySelectorAll('[aria-label="智能场景"]')
  const { id } = open()
  await vi.waitFor(() => expect(cards()).toHaveLength(1))
  const slow = createDelayedReplies().waitForReply
  open(`spaceId=${id}`, { [SPACE]: slow, [CONTENTS]: slow })
  await vi.waitFor(() => expect(cards()).toHaveLength(2))
  expect(document.querySelectorAll('h1')[1].textContent).toBe('鱼缸')
})

describe('missed alarms', () => {
  const NOTICES = 'GET /app-api/system/notify-message/my-page'
  const HOUR = 3_600_000
  const events = [
    { id: 'water_leak', name: '漏水告警', level: 'emergency' },
    { id: 'over_temperature', name: '水温过高', level: 'warning' },
    { id: 'over_tds', name: '水质变差', level: 'warning' },
    { id: 'device_offline', name: '已离线', level: 'warning' },
  ]
  /** Creates a reply with notices of the notice centre. The backend's clock is one hour behind that of the phone. */
  const createNoticesReply = (...notices: [deed: string, hours: number, readStatus?: boolean][]) => {
    const now = Date.now() - HOUR
    const list = notices.map(([deed, hours, readStatus]) => ({ deed, createTime: now - hours * HOUR, readStatus }))
    return { code: 0, data: { list, total: list.length, now } }
  }
  async function openSocket() {
    await vi.waitFor(() => expect(FakeDeviceSocket.newest?.readyState).toBe(0))
    FakeDeviceSocket.newest.acceptConnection()
  }
  async function openPageWithAlarms(list: unknown, query = '', state: DeviceState = 'online') {
    const page = open(query, {
      [CONTENTS]: createContentsReply('a'),
      [NOTICES]: list,
      'GET /app-api/iot/device/instance/a/detail': {
        code: 0,
        data: createDeviceRecord('a', { productId: 'alarming', state }),
      },
      'GET /app-api/iot/device/product/alarming': { code: 0, data: { metadata: { properties: [], events } } },
    })
    page.devices[0].state = state
    await openSocket()
    return page
  }
  const getPopups = () => [...document.querySelectorAll('.notices article')].map((popup) => popup.textContent!.trim())
  /** Waits for these popups. The timeout is short, because each popup disappears by itself after six seconds. */
  const waitForPopups = (...texts: string[]) => vi.waitFor(() => expect(getPopups()).toEqual(texts), 3000)

  test('pop up when the page is shown again, emergencies first, unless they are old, read or were shown before', async () => {
    const { replies, requests, changeVisibility } = await openPageWithAlarms(createNoticesReply())
    const asked = (times: number) =>
      vi.waitFor(() => expect(requests.filter(({ path }) => NOTICES.endsWith(path))).toHaveLength(times))
    await asked(1)
    changeVisibility('onHide')
    // Another page covers this one, but the websocket stays open.
    FakeDeviceSocket.newest.receiveMessage('/device/alarming/a/message/event/over_tds', {
      eventId: 'over_tds',
      data: { tds: 600 },
    })
    replies[NOTICES] = ERROR_REPLY
    changeVisibility('onShow')
    await openSocket()
    await asked(2)
    changeVisibility('onHide')
    replies[NOTICES] = createNoticesReply(
      ['a over_tds', 0],
      ['a over_temperature', 2],
      ['a water_leak', 23],
      ['a device_offline', 3],
      ['z water_leak', 1],
      ['a low_temp_threshold', 1],
    )
    changeVisibility('onShow')
    await openSocket()
    await waitForPopups(
      '紧急告警[设备a] 漏水告警 23小时前',
      '警告[设备a] 水温过高 2小时前',
      '警告[设备a] 水质变差 | Tds: 600 ppm 刚刚',
    )
  })

  test.each<[string, [string, number, boolean?]]>([
    ['was read in the notice centre', ['a water_leak', 1, true]],
    ['is older than a day', ['a water_leak', 25]],
    ['says that a device is offline although it is online again', ['a device_offline', 1]],
  ])('do not include a notice that %s', async (_, notice) => {
    await openPageWithAlarms(createNoticesReply(['a over_tds', 1], notice))
    await waitForPopups('警告[设备a] 水质变差 1小时前')
  })

  test('pop up once when the space is opened, even if a wrong clock has stored a popup with a later time', async () => {
    const list = createNoticesReply(['a water_leak', 5])
    const earlier = { deviceName: '设备a', eventId: 'water_leak', timestamp: Date.now() + HOUR }
    storage.set(`messageQueue_${lastSpaceId + 1}`, [earlier])
    const { id } = await openPageWithAlarms(list)
    await waitForPopups('紧急告警[设备a] 漏水告警 5小时前')
    const { requests } = await openPageWithAlarms(list, `spaceId=${id}`)
    await vi.waitFor(() => expect(requests.some(({ path }) => NOTICES.endsWith(path))).toBe(true))
    await waitAMoment()
    expect(getPopups()).toHaveLength(1)
  })

  test('pop up on the next visit if they arrived while the page was hidden', async () => {
    const { id, changeVisibility } = await openPageWithAlarms(createNoticesReply(['a over_tds', 1]))
    await waitForPopups('警告[设备a] 水质变差 1小时前')
    changeVisibility('onHide')
    FakeDeviceSocket.newest.receiveMessage('/device/alarming/a/message/event/water_leak', { eventId: 'water_leak' })
    unmountAll()
    await openPageWithAlarms(createNoticesReply(), `spaceId=${id}`)
    await waitForPopups('紧急告警[设备a] 漏水告警 刚刚')
  })

  test('include an offline device until it is online again', async () => {
    await openPageWithAlarms(createNoticesReply(['a device_offline', 1]), '', 'offline')
    await waitForPopups('警告[设备a] 已离线 1小时前')
    FakeDeviceSocket.newest.receiveMessage('/device/alarming/a/online', {})
    await waitForPopups()
  })
})

test('keeps the last data after an error, and ignores a late reply to an earlier request', async () => {
  const { replies, hideAndShow, requests } = open()
  await vi.waitFor(() => expect(getTitle()).toBe('鱼缸'))
  replies[SPACE] = ERROR_REPLY
  hideAndShow()
  await vi.waitFor(() => expect(requests.filter(({ path }) => path.endsWith('space/get'))).toHaveLength(2))
  await waitAMoment()
  expect(getTitle()).toBe('鱼缸')
  const { waitForReply, sendReply } = createDelayedReplies()
  replies[SPACE] = waitForReply
  hideAndShow()
  hideAndShow()
  await vi.waitFor(() => sendReply(1, createSpaceReply({ name: '新名字' })))
  await vi.waitFor(() => expect(getTitle()).toBe('新名字'))
  sendReply(0, createSpaceReply({ name: '旧名字' }))
  await waitAMoment()
  expect(getTitle()).toBe('新名字')
})

test('removes only devices that the user may no longer see, not those with a network error', async () => {
  const { replies, id } = open()
  const getListedDevices = () =>
    [...document.querySelectorAll('[aria-label="空间设备列表"] li b')].map((name) => name.textContent)
  await tapButton('更多')
  await tapButton('空间设备')
  await vi.waitFor(() => expect(getListedDevices()).toEqual(['设备a', '设备b', '绑定设备']))
  replies['GET /app-api/iot/device/instance/a/detail'] = { code: 404, msg: '设备不存在或已解绑' }
  replies['GET /app-api/iot/device/instance/b/detail'] = new TypeError('dead network')
  emit('reloadPetDetail', { spaceId: Number(id) })
  await tapButton('更多')
  await tapButton('空间设备')
  await vi.waitFor(() => expect(getListedDevices()).toEqual(['设备b', '绑定设备']))
})

test.each([
  [SPACE, createSpaceReply()],
  [CONTENTS, createContentsReply('a')],
  ['GET /app-api/iot/device/instance/a/detail', { code: 0, data: createDeviceRecord('a') }],
])('repeats %s if its reply was lost', async (call, waitForReply) => {
  const replies = [new TypeError('dead network'), waitForReply]
  open('', { [CONTENTS]: createContentsReply('a'), [call]: () => replies.shift() })
  await vi.waitFor(() => expect(document.querySelector('[aria-label="智能场景"]')).toBeTruthy(), 3000)
})

test('shows a toast with the result after another page has requested a reload', async () => {
  const { replies, hideAndShow, id } = open()
  await vi.waitFor(() => expect(getTitle()).toBe('鱼缸'))
  emit('reloadPetDetail', { petId: id })
  emit('reloadPetDetail', { spaceId: Number(id) })
  // The other page closes, so this page also loads its data again by itself.
  hideAndShow()
  await waitForText('刷新成功')
  replies[CONTENTS] = ERROR_REPLY
  emit('reloadPetDetail', { spaceId: id })
  await waitForText('刷新失败')
})

test('sends long ids unchanged when a device is removed', async () => {
  const { requests } = open('spaceId=1960163782781816833', {
    [SPACE]: createSpaceReply({ id: '1960163782781816833' }),
    'DELETE /app-api/pet/space/deleteBind': { code: 0 },
  })
  await tapButton('更多')
  await tapButton('空间设备')
  await tapButton('解绑')
  await vi.waitFor(() =>
    expect(requests.find(({ method }) => method === 'DELETE')?.body).toEqual({
      spaceId: '1960163782781816833',
      objectId: 'a',
      objectType: 2,
    }),
  )
})

test('shows the previous star if the backend refuses the change', async () => {
  const { replies } = open('', { [SPACE]: createSpaceReply({ isFavorite: 1 }) })
  const star = () => document.querySelector('[aria-label="收藏"]')?.ariaPressed
  await vi.waitFor(() => expect(star()).toBe('true'))
  const { waitForReply, sendReply } = createDelayedReplies()
  replies[`POST /app-api/pet/space/${lastSpaceId}/favorite`] = waitForReply
  await tapButton('收藏')
  await vi.waitFor(() => expect(star()).toBe('false'))
  sendReply(0, { code: 1001, msg: '收藏太多了' })
  await waitForText('收藏太多了')
  expect(star()).toBe('true')
})
