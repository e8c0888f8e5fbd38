import { afterEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { overlays } from '../../shell/overlays'
import { stubBackend } from '../../testing/backend'
import { mountComponent, tapButton } from '../../testing/mount'
import DeviceTabs from './DeviceTabs.vue'

afterEach(() => void vi.unstubAllGlobals())

const device = (id: string, state: unknown, productId = 'tank') => ({ id, name: id, state, productId })
const FOUR = [
  device('one', 'offline'),
  device('two', 'online'),
  device('three', { value: 'online' }, 'lamp'),
  device('four', 'notActive'),
]

async function open(props: Record<string, unknown>) {
  const onSelect = vi.fn()
  const mounted = mountComponent<Record<string, unknown>>(DeviceTabs, { onSelect, ...props })
  await nextTick()
  const chips = () => [...mounted.host.querySelectorAll('button')].map((chip) => chip.textContent)
  return { ...mounted, onSelect, chips }
}

test.each([
  ['all devices, those that are online first', {}, ['two在线', 'three在线', 'one离线', 'four未激活']],
  ['the devices of one product', { productId: 'tank' }, ['two在线', 'one离线', 'four未激活']],
  [
    'the devices of several products',
    { productId: ['lamp', 'tank'] },
    ['two在线', 'three在线', 'one离线', 'four未激活'],
  ],
  ['nothing if there is only one device', { productId: 'lamp' }, []],
  [
    'devices from the records of a space, by their names there',
    { devices: [{ objectId: '1', objectName: '主缸' }, { objectId: '2' }] },
    ['主缸', '未命名设备'],
  ],
])('shows %s', async (_, props, expected) => {
  const { chips } = await open({ devices: FOUR, ...props })
  expect(chips()).toEqual(expected)
})

test('keeps the order when a device comes online', async () => {
  const { props, chips } = await open({ devices: FOUR.slice(0, 2) })
  props.devices = [device('one', 'online'), device('two', 'offline')]
  await nextTick()
  expect(chips()).toEqual(['two离线', 'one在线'])
})

test('lets the user choose an offline device only with `allowOffline`, and no device while `loading`', async () => {
  const { props, host, onSelect } = await open({ devices: FOUR, selectedDeviceId: 'two' })
  expect(host.querySelector('[aria-pressed=true]')!.textContent).toBe('two在线')
  await tapButton('four未激活')
  expect(overlays.toast?.title).toBe('设备离线，无法选择')
  props.loading = true
  await nextTick()
  await tapButton('two在线')
  expect(onSelect).not.toHaveBeenCalled()
  Object.assign(props, { loading: false, allowOffline: true })
  await nextTick()
  await tapButton('four未激活')
  expect(onSelect.mock.calls).toEqual([[FOUR[3]]])
})

test('loads the devices of a space: first the bound ones, then those of bound products, without duplicates', async () => {
  const binding = (objectType: number, ids: object) => ({ objectType, ...ids })
  const calls = stubBackend({
    'GET /app-api/pet/space/getbind': ({ query }: { query: { spaceId: string } }) =>
      query.spaceId === '8'
        ? { code: 1001, msg: '没有权限' }
        : {
            code: 0,
            data: [
              binding(1, { objectId: 5 }),
              binding(2, { objectId: 'two' }),
              binding(2, { objectId: 'gone' }),
              binding(3, { productId: 'tank' }),
            ],
          },
    'GET /app-api/iot/device/instance/two/detail': { code: 0, data: FOUR[1] },
    'POST /app-api/iot/device/instance/_query': { code: 0, data: { data: [{ ...FOUR[1], name: 'again' }, FOUR[0]] } },
  })
  const loaded = vi.fn()
  const failed = vi.fn()
  const { props, chips } = await open({ autoLoad: true, spaceId: 7, onDevicesLoaded: loaded, onLoadError: failed })
  await expect.poll(chips).toEqual(['two在线', 'one离线'])
  expect(loaded.mock.calls[0][0]).toHaveLength(2)
  expect(calls.at(-1)!.body).toEqual({
    pageIndex: 0,
    pageSize: 100,
    terms: [{ column: 'productId', value: 'tank', termType: 'eq' }],
  })
  props.spaceId = 8
  await expect.poll(() => failed.mock.calls.length).toBe(1)
  expect(failed.mock.calls[0][0]).toMatchObject({ message: '没有权限' })
  expect(chips()).toEqual([])
})
