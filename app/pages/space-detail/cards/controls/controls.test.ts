import { afterEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { tapButton, unmountAll } from '../../../../testing/mount'
import { device, openCard, openHome } from '../../device-link/testing'

afterEach(() => {
  unmountAll()
  vi.unstubAllGlobals()
})

const property = (id: string, name = id, type = 'boolean', access = ['read', 'write'], groupId = 'user_switch') => ({
  id,
  name,
  valueType: { type },
  expands: { type: access, groupId, groupName: '开关' },
})
const task = (id: string, more = {}) => ({ id, name: id, expands: { groupId: 'user_function' }, ...more })
const rowsOf = (host: HTMLElement) => [...host.querySelectorAll('.control b')].map((one) => one.textContent)

test('a product offers its switches: those for users that have no card, and that the device is fitted for', async () => {
  const properties = [
    property('heater_on', '加热棒'),
    property('fan_on'),
    property('valve_on', '电磁阀', 'boolean', ['read', 'report']),
    property('heater_gear', '功率', 'int'),
    property('secret_on', '维修', 'boolean', ['write'], 'group_factory'),
    property('oxygen_on', '氧气泵'),
    property('usb_power_on', 'USB供电'),
  ]
  const card = await openCard('switch', { heater_on: '1', usb_power_available: 'TRUE' }, openHome(), { properties })
  const { answers, host, shows, writes } = card
  const isOn = () => [...host.querySelectorAll<HTMLElement>('[role=switch]')].map((one) => one.ariaChecked)
  expect(rowsOf(host)).toEqual(['加热棒', 'USB供电'])
  expect(isOn()).toEqual(['true', 'false'])
  await tapButton('加热棒')
  expect(isOn()).toEqual(['false', 'false'])
  await shows('加热棒已关闭')
  expect(writes()).toEqual([['a', 'heater_on', false]])
  answers['POST /app-api/iot/device/a/property/set'] = { code: 1001, msg: '设备忙' }
  await tapButton('USB供电')
  await shows('设备忙')
  expect(isOn()).toEqual(['false', 'false'])
})

const call = (id: string, deviceId = 'a') => `POST /app-api/iot/device/instance/${deviceId}/function/${id}`

test('a function runs after the question; one that needs to be told more says so', async () => {
  const functions = [task('execute_feeding'), task('sunrise', { description: '清晨' }), task('dim', { inputs: [{}] })]
  const { answers, host, showConfirm, shows } = await openCard('function', {}, openHome(), { functions })
  expect(rowsOf(host)).toEqual(['sunrise', 'dim'])
  await tapButton('dim')
  await shows('该功能需要参数')
  answers[call('sunrise')] = { code: 0, data: [] }
  await tapButton('sunrise清晨')
  expect(showConfirm).toHaveBeenCalledExactlyOnceWith({ title: 'sunrise', content: '清晨' })
  await shows('执行成功')
})

test.each<[string, unknown, string]>([
  ['was set running', { code: 0, data: [] }, '已进入持续运行'],
  ['may be running, as its answer was lost,', new TypeError('Failed to fetch'), '没有收到设备的回应，可能已开始运行'],
])('what %s can be stopped on the next visit, each device by itself', async (_, answer, message) => {
  const functions = [task('entering_continuous_operation_state')]
  const open = () => openCard('function', {}, openHome([device('a'), device('b')]), { functions })
  const type = async (text: string) => {
    const field = document.querySelector<HTMLInputElement>('.dialog input')!
    field.value = text
    field.dispatchEvent(new Event('input'))
    await nextTick()
  }
  const first = await open()
  first.answers[call('entering_continuous_operation_state')] = answer
  await tapButton('持续运行已停止')
  await type('-1')
  await tapButton('确定')
  expect(document.querySelector('[role=alert]')!.textContent).toBe('请输入有效时长')
  await type('1，5')
  await tapButton('确定')
  await first.shows(message)
  expect(first.calls.find(({ path }) => path.includes('/function/'))!.body).toEqual({ duration: 1.5 })
  unmountAll()

  const later = await open()
  later.answers[call('exit_continuous_operation_state')] = { code: 0, data: [] }
  await later.link.cards.get('function')!.choose('b')
  await vi.waitFor(() => expect(later.host.textContent).toContain('已停止'))
  await later.link.cards.get('function')!.choose('a')
  await vi.waitFor(() => expect(later.host.textContent).toContain('运行中 (1.5分钟)'))
  await tapButton('持续运行运行中 (1.5分钟)')
  await later.shows('已退出持续运行')
  await vi.waitFor(() => expect(later.host.textContent).toContain('已停止'))
  await tapButton('持续运行已停止')
  expect(document.querySelector<HTMLInputElement>('.dialog input')!.value).toBe('1.5')
})

test('a run that this phone did not start has no length; an end whose answer got lost is looked up', async () => {
  const minute = 60_000
  localStorage.setItem('continuous_operation', JSON.stringify({ a: { minutes: 60, until: Date.now() + 60 * minute } }))
  const functions = [task('exit_continuous_operation_state')]
  const card = await openCard('function', { continuous_operation: true }, openHome(), { functions })
  const says = (text: string) => vi.waitFor(() => expect(card.host.textContent).toContain(text))
  await says('运行中 (60分钟)')
  const isOn = async (continuous_operation: boolean, text: string) => {
    card.values.a = { continuous_operation }
    card.link.refresh()
    await says(text)
  }
  await isOn(false, '已停止')
  await isOn(true, '运行中')
  expect(card.host.textContent).not.toContain('60分钟')

  card.answers[call('exit_continuous_operation_state')] = () => {
    card.values.a = { continuous_operation: false }
    throw new TypeError('Failed to fetch')
  }
  await tapButton('持续运行运行中')
  await card.shows('已退出持续运行')
})
