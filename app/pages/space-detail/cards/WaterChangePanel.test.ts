import { afterEach, expect, test, vi } from 'vitest'
import { tapButton, unmountAll } from '../../../testing/mount'
import { createDeviceRecord, openCard, createTestSpace } from '../device-link/testing'

afterEach(() => {
  unmountAll()
  vi.unstubAllGlobals()
})

const openWaterCard = (values: Record<string, unknown>) =>
  openCard('waterChange', values, createTestSpace(), { functions: [{ id: 'start_drain', name: '排水' }] })
const buildFunctionPath = (id: string) => `POST /app-api/iot/device/instance/a/function/${id}`
const getTitles = (host: HTMLElement) => [...host.querySelectorAll('.water b')].map(({ textContent }) => textContent)

test('starts a water change after a confirmation, and offers to stop it once the device reports it', async () => {
  const water = await openWaterCard({ liquid_level: 21, top_off_available: true, water_proc_running: false })
  const { replies, requests, host, link, showConfirm, waitForToast, trackOperation, values } = water
  expect(getTitles(host)).toEqual(['自动换水', '补水', '排水'])
  replies[buildFunctionPath('start_water_change')] = { code: 0, data: [] }
  await tapButton('自动换水排水后补回')
  await waitForToast('换水指令已发送')
  expect(getTitles(host)).toHaveLength(3)
  expect(trackOperation).toHaveBeenCalledExactlyOnceWith('water_system', 'water_change', { status: 'on' })

  values.a.water_proc_running = true
  link.refresh()
  await vi.waitFor(() => expect(getTitles(host)).toEqual(['结束流程']))
  showConfirm.mockResolvedValueOnce(false)
  await tapButton('结束流程打断当前换水/补水/排水流程')
  expect(requests.filter(({ method, path }) => method === 'POST' && path.includes('/function/'))).toHaveLength(1)
})

test('does not drain a tank whose water level is too low for the animals', async () => {
  const { showConfirm, waitForToast } = await openWaterCard({ liquid_level: 20, top_off_available: '1' })
  await tapButton('排水排至设定值')
  await waitForToast('当前水位过低，请先补水')
  expect(showConfirm).not.toHaveBeenCalled()
  await tapButton('补水补至设定值')
  expect(showConfirm).toHaveBeenCalledOnce()
})

test.each([
  ['the device has started', true, '换水指令已发送'],
  ['the device has not received the command', false, '设备没有收到指令，请重试'],
])('finds out after a lost reply that %s', async (_, hasStarted, message) => {
  const { replies, waitForToast, values } = await openWaterCard({
    liquid_level: 60,
    top_off_available: true,
    water_proc_running: false,
  })
  replies[buildFunctionPath('start_water_change')] = () => {
    values.a.water_proc_running = hasStarted
    return new TypeError('Failed to fetch')
  }
  await tapButton('自动换水排水后补回')
  await waitForToast(message)
})

test('does not mistake another device, selected while the reply got lost, for the one that got the command', async () => {
  const home = createTestSpace([createDeviceRecord('a'), createDeviceRecord('b')])
  const values = { liquid_level: 60, top_off_available: true, water_proc_running: false }
  home.values.b = { ...values, water_proc_running: true }
  const { replies, link, waitForToast } = await openCard('waterChange', values, home, {
    functions: [{ id: 'start_drain', name: '排水' }],
  })
  replies[buildFunctionPath('start_water_change')] = async () => {
    await link.devicesByCard.get('waterChange')!.selectDevice('b')
    return new TypeError('Failed to fetch')
  }
  await tapButton('自动换水排水后补回')
  await waitForToast('没有收到设备的回应，请先看看水位再操作')
})
