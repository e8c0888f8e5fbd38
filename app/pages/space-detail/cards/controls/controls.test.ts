import { afterEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { tapButton, unmountAll } from '../../../../testing/mount'
import { createDeviceRecord, openCard, createTestSpace } from '../../device-link/testing'

afterEach(() => {
  unmountAll()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const createProperty = (
  id: string,
  name = id,
  type = 'boolean',
  access = ['read', 'write'],
  groupId = 'user_switch',
) => ({
  id,
  name,
  valueType: { type },
  expands: { type: access, groupId, groupName: '开关' },
})
const createFunction = (id: string, more = {}) => ({ id, name: id, expands: { groupId: 'user_function' }, ...more })
const getRows = (host: HTMLElement) => [...host.querySelectorAll('.control b')].map(({ textContent }) => textContent)

test('shows switches that are for users, have no card of their own, and whose hardware is installed', async () => {
  const properties = [
    createProperty('heater_on', '加热棒'),
    createProperty('fan_on'),
    createProperty('valve_on', '电磁阀', 'boolean', ['read', 'report']),
    createProperty('heater_gear', '功率', 'int'),
    createProperty('secret_on', '维修', 'boolean', ['write'], 'group_factory'),
    createProperty('oxygen_on', '氧气泵'),
    createProperty('usb_power_on', 'USB供电'),
  ]
  const card = await openCard('switch', { heater_on: '1', usb_power_available: 'TRUE' }, createTestSpace(), {
    properties,
  })
  const { replies, host, waitForToast, getPropertyWrites } = card
  const getStates = () => [...host.querySelectorAll<HTMLElement>('[role=switch]')].map(({ ariaChecked }) => ariaChecked)
  expect(getRows(host)).toEqual(['加热棒', 'USB供电'])
  expect(getStates()).toEqual(['true', 'false'])
  await tapButton('加热棒')
  expect(getStates()).toEqual(['false', 'false'])
  await waitForToast('加热棒已关闭')
  expect(getPropertyWrites()).toEqual([['a', 'heater_on', false]])
  replies['POST /app-api/iot/device/a/property/set'] = { code: 1001, msg: '设备忙' }
  await tapButton('USB供电')
  await waitForToast('设备忙')
  expect(getStates()).toEqual(['false', 'false'])
})

const buildFunctionPath = (id: string, deviceId = 'a') => `POST /app-api/iot/device/instance/${deviceId}/function/${id}`

test('runs a function after a question, but not if it needs parameters', async () => {
  const functions = [
    createFunction('execute_feeding'),
    createFunction('sunrise', { description: '清晨' }),
    createFunction('dim', { inputs: [{}] }),
  ]
  const { replies, host, showConfirm, waitForToast } = await openCard('function', {}, createTestSpace(), { functions })
  expect(getRows(host)).toEqual(['sunrise', 'dim'])
  await tapButton('dim')
  await waitForToast('该功能需要参数')
  replies[buildFunctionPath('sunrise')] = { code: 0, data: [] }
  await tapButton('sunrise清晨')
  expect(showConfirm).toHaveBeenCalledExactlyOnceWith({ title: 'sunrise', content: '清晨' })
  await waitForToast('执行成功')
})

test.each<[string, unknown, string]>([
  ['that was started', { code: 0, data: [] }, '已进入持续运行'],
  [
    'whose start is uncertain after a lost reply',
    new TypeError('Failed to fetch'),
    '没有收到设备的回应，可能已开始运行',
  ],
])('can stop a continuous run %s on the next visit, for each device separately', async (_, reply, message) => {
  const functions = [createFunction('entering_continuous_operation_state')]
  const openFunctionCard = () =>
    openCard('function', {}, createTestSpace([createDeviceRecord('a'), createDeviceRecord('b')]), { functions })
  const typeDuration = async (text: string) => {
    const field = document.querySelector<HTMLInputElement>('.dialog input')!
    field.value = text
    field.dispatchEvent(new Event('input'))
    await nextTick()
  }
  const firstVisit = await openFunctionCard()
  firstVisit.replies[buildFunctionPath('entering_continuous_operation_state')] = reply
  await tapButton('持续运行已停止')
  await typeDuration('-1')
  await tapButton('确定')
  expect(document.querySelector('[role=alert]')!.textContent).toBe('请输入有效时长')
  await typeDuration('1，5')
  await tapButton('确定')
  await firstVisit.waitForToast(message)
  expect(firstVisit.requests.find(({ path }) => path.includes('/function/'))!.body).toEqual({ duration: 1.5 })
  unmountAll()

  const nextVisit = await openFunctionCard()
  nextVisit.replies[buildFunctionPath('exit_continuous_operation_state')] = { code: 0, data: [] }
  await nextVisit.link.devicesByCard.get('function')!.selectDevice('b')
  await vi.waitFor(() => expect(nextVisit.host.textContent).toContain('已停止'))
  await nextVisit.link.devicesByCard.get('function')!.selectDevice('a')
  await vi.waitFor(() => expect(nextVisit.host.textContent).toContain('运行中 (1.5分钟)'))
  await tapButton('持续运行运行中 (1.5分钟)')
  await nextVisit.waitForToast('已退出持续运行')
  await vi.waitFor(() => expect(nextVisit.host.textContent).toContain('已停止'))
  await tapButton('持续运行已停止')
  expect(document.querySelector<HTMLInputElement>('.dialog input')!.value).toBe('1.5')
})

test('shows the end of a continuous run that the device does not report', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval'] })
  localStorage.setItem('continuous_operation', JSON.stringify({ a: { minutes: 1, until: Date.now() + 60_000 } }))
  const { host } = await openCard('function', {}, createTestSpace(), {
    functions: [createFunction('exit_continuous_operation_state')],
  })
  await vi.waitFor(() => expect(host.textContent).toContain('运行中 (1分钟)'))
  vi.advanceTimersByTime(61_000)
  await nextTick()
  expect(host.textContent).toContain('已停止')
})

test('shows no duration for a run of another phone, and asks the device after a lost reply to a stop', async () => {
  const minute = 60_000
  localStorage.setItem('continuous_operation', JSON.stringify({ a: { minutes: 60, until: Date.now() + 60 * minute } }))
  const functions = [createFunction('exit_continuous_operation_state')]
  const card = await openCard('function', { continuous_operation: true }, createTestSpace(), { functions })
  const waitForText = (text: string) => vi.waitFor(() => expect(card.host.textContent).toContain(text))
  await waitForText('运行中 (60分钟)')
  const reportRun = async (continuous_operation: boolean, text: string) => {
    card.values.a = { continuous_operation }
    card.link.refresh()
    await waitForText(text)
  }
  await reportRun(false, '已停止')
  await reportRun(true, '运行中')
  expect(card.host.textContent).not.toContain('60分钟')

  card.replies[buildFunctionPath('exit_continuous_operation_state')] = () => {
    card.values.a = { continuous_operation: false }
    throw new TypeError('Failed to fetch')
  }
  await tapButton('持续运行运行中')
  await card.waitForToast('已退出持续运行')
})
