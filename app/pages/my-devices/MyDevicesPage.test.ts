import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { overlays, hideToast } from '../../shell/overlays'
import { stubBackend, type RecordedRequest } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import { nextTick } from 'vue'
import MyDevicesPage from './MyDevicesPage.vue'

const DEVICE = '/app-api/iot/device'
const createDevice = (id: string | undefined, fields: object = {}) => ({
  id,
  name: `设备${id}`,
  productId: '7',
  ...fields,
})
const createReply = (...data: object[]) => ({ code: 0, data: { data, total: data.length } })

beforeEach(() => {
  hideToast()
  saveLoginData({ userId: 1, accessToken: 'a' })
})
afterEach(() => vi.unstubAllGlobals())

async function openPage(replies: Record<string, unknown>) {
  const calls = stubBackend(replies)
  const { host } = mountPage(MyDevicesPage)
  await vi.waitUntil(() => host.querySelector('article, .empty'))
  const openRow = (row = host.querySelector('article')) => {
    row!.querySelector<HTMLElement>('[aria-expanded=false]')?.click()
    return nextTick()
  }
  /** Opens each row and returns its texts. */
  async function readRows() {
    const rowTexts: string[] = []
    for (const row of host.querySelectorAll('article')) {
      await openRow(row)
      const texts = [...row.querySelectorAll('p > *, dd')].map((element) => element.textContent!.trim())
      rowTexts.push([row.ariaLabel, ...texts].join('|'))
    }
    return rowTexts
  }
  const getRequests = (path: string) => calls.filter((call) => call.path === `${DEVICE}/${path}`)
  const expectToast = (title: string) => vi.waitFor(() => expect(overlays.toast?.title).toBe(title))
  return { host, openRow, readRows, getRequests, expectToast }
}

test('shows state, space, id and firmware of each device in all forms that the backend sends', async () => {
  const { readRows, getRequests } = await openPage({
    [`POST ${DEVICE}/instance/_query`]: createReply(
      createDevice('1', { state: 'online', version: '1.0', spaceId: 9 }),
      createDevice('2', { state: { value: 'offline' }, name: '' }),
      createDevice('3', { state: 'offline', firmwareVersion: '3.0' }),
      createDevice('4', { state: { value: 'notActive' } }),
      createDevice(undefined, { deviceId: '5', state: 'asleep' }),
    ),
    [`POST ${DEVICE}/property/batchquery`]: {
      code: 0,
      data: [
        { deviceId: '2', prop: { value: { value: '2.1' } } },
        { prop: { deviceId: '3', value: '' } },
        { deviceId: '4', prop: { value: 4 } },
      ],
    },
    [`POST ${DEVICE}/instance/state-detail`]: { code: 0, data: [{ id: 2, offlineTimeDate: '2020-05-15 08:00' }] },
    'GET /app-api/pet/space/get-my-all': { code: 0, data: [{ id: 9, name: '鱼缸' }] },
  })
  const all = [
    '设备1|在线|鱼缸|1|1.0',
    '未命名设备|离线|5月15日|未绑定空间|2|2.1',
    '设备3|离线|未绑定空间|3|3.0',
    '设备4|未激活|未绑定空间|4|4',
    '设备undefined|未知|未绑定空间|5|--',
  ]
  // Details of the devices arrive after the list.
  await vi.waitFor(async () => expect(await readRows()).toEqual(all))
  expect(getRequests('instance/_query')[0]!.body).toEqual({ pageIndex: 0, pageSize: 10 })
  expect(getRequests('instance/state-detail')[0]!.body).toEqual(['1', '2', '3', '4', '5'])
})

test('keeps a refused name in the field, and cancels renaming when the user taps the card', async () => {
  let errorReply: object | null = { code: 1, msg: '名称重复' }
  const { host, openRow, readRows, getRequests, expectToast } = await openPage({
    [`POST ${DEVICE}/instance/_query`]: createReply(createDevice('1', { spaceId: 4 })),
    [`POST ${DEVICE}/1/rename`]: () => errorReply ?? { code: 0 },
  })
  await openRow()
  await tapButton('重命名')
  const field = host.querySelector('input')!
  const enterName = async (name: string) => {
    field.value = name
    field.dispatchEvent(new Event('input'))
    await tapButton('确认')
  }
  await enterName('  ')
  await expectToast('设备名称不能为空')
  await enterName('小 灯&')
  await expectToast('名称重复')
  expect(field.isConnected).toBe(true)
  errorReply = null
  await tapButton('确认')
  await expectToast('修改成功')
  expect((await readRows())[0]).toContain('小 灯&')
  expect(getRequests('1/rename').map((call: RecordedRequest) => call.query.deviceName)).toEqual(['小 灯&', '小 灯&'])

  await tapButton('重命名')
  await tapButton('查看空间')
  expect(host.querySelector('input')).toBeNull()
  expect(location.pathname).toBe('/pages/test/test')
})

test('reports that the firmware is up to date if there is no version code', async () => {
  const { openRow, expectToast } = await openPage({
    [`POST ${DEVICE}/instance/_query`]: createReply(createDevice('1')),
    [`POST ${DEVICE}/check-available-update`]: { code: 0, data: { taskId: '9' } },
  })
  await openRow()
  await tapButton('检查更新')
  await expectToast('当前已是最新版本')
})
