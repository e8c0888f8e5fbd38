import { afterEach, expect, test, vi } from 'vitest'
import { tapButton, unmountAll } from '../../../testing/mount'
import { openCard, openHome } from '../device-link/testing'

afterEach(() => {
  unmountAll()
  vi.unstubAllGlobals()
})

const open = (values: Record<string, unknown>) =>
  openCard('waterChange', values, openHome(), { functions: [{ id: 'start_drain', name: '排水' }] })
const path = (id: string) => `POST /app-api/iot/device/instance/a/function/${id}`
const titles = (host: HTMLElement) => [...host.querySelectorAll('.water b')].map((one) => one.textContent)

test('a water change starts once it is confirmed, and can be broken off as soon as the device tells of it', async () => {
  const water = await open({ liquid_level: 21, top_off_available: true, water_proc_running: false })
  const { answers, calls, host, link, showConfirm, shows, trackOperation, values } = water
  expect(titles(host)).toEqual(['自动换水', '补水', '排水'])
  answers[path('start_water_change')] = { code: 0, data: [] }
  await tapButton('自动换水排水后补回')
  await shows('换水指令已发送')
  expect(titles(host)).toHaveLength(3)
  expect(trackOperation).toHaveBeenCalledExactlyOnceWith('water_system', 'water_change', { status: 'on' })

  values.a.water_proc_running = true
  link.refresh()
  await vi.waitFor(() => expect(titles(host)).toEqual(['结束流程']))
  showConfirm.mockResolvedValueOnce(false)
  await tapButton('结束流程打断当前换水/补水/排水流程')
  expect(calls.filter(({ method, path }) => method === 'POST' && path.includes('/function/'))).toHaveLength(1)
})

test('nobody is left on the dry', async () => {
  const { showConfirm, shows } = await open({ liquid_level: 20, top_off_available: '1' })
  await tapButton('排水排至设定值')
  await shows('当前水位过低，请先补水')
  expect(showConfirm).not.toHaveBeenCalled()
  await tapButton('补水补至设定值')
  expect(showConfirm).toHaveBeenCalledOnce()
})

test.each([
  ['the device has begun', true, '换水指令已发送'],
  ['the device knows nothing of it', false, '设备没有收到指令，请重试'],
])('a water change whose answer got lost is told as it is: %s', async (_, hasBegun, told) => {
  const { answers, shows, values } = await open({
    liquid_level: 60,
    top_off_available: true,
    water_proc_running: false,
  })
  answers[path('start_water_change')] = () => {
    values.a.water_proc_running = hasBegun
    return new TypeError('Failed to fetch')
  }
  await tapButton('自动换水排水后补回')
  await shows(told)
})
