import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import DeviceSetupPage from './DeviceSetupPage.vue'

const DEVICE = '/app-api/iot/device'
const SPACE = '/app-api/pet/space'
const product = { code: 0, data: { name: '智能喂食器' } }

beforeEach(() => saveLoginData({ userId: 1, accessToken: 'a' }))
afterEach(() => vi.unstubAllGlobals())

function openPage(query: string, replies: Record<string, unknown> = {}) {
  const calls = stubBackend({ [`GET ${DEVICE}/product/5`]: product, ...replies })
  mountPage(DeviceSetupPage, `/pages/test/test?deviceId=1234567890&${query}`)
  const nameField = () => document.querySelector('input')
  return { nameField, getRequests: (path: string) => calls.filter((call) => call.path === path) }
}

test.each([
  ['a new device: product and end of its id', 'productId=5&from=deviceAdd&currentName=未知设备', '智能喂食器_567890'],
  ['a device whose product is only known from its record', 'from=deviceAdd', '智能喂食器_567890'],
  ['a device that has a name: the same name', 'productId=5&from=deviceAdd&currentName=100%25 小灰', '100% 小灰'],
  ['an old device: only the product', 'productId=5', '智能喂食器'],
  ['a device of an unknown product: a default name', 'productId=6&from=deviceAdd', '智能设备_567890'],
])('suggests as a name for %s', async (_, query, name) => {
  const { nameField } = openPage(query, {
    [`GET ${DEVICE}/instance/1234567890/detail`]: { code: 0, data: { productId: 5 } },
  })
  await vi.waitFor(() => expect(nameField()?.value).toBe(name))
  await vi.waitUntil(() => !document.body.textContent!.includes('获取产品信息中'))
  expect(nameField()!.value).toBe(name)
})

test('creates no second space when the user tries again after an error', async () => {
  let bindings = 0
  const { nameField, getRequests } = openPage('productId=5&from=deviceAdd', {
    [`GET ${SPACE}/get-for-bind`]: { code: 0, data: [] },
    [`GET ${SPACE}/get-template-bydevice`]: { code: 0, data: [{ id: 3, name: '猫舍' }] },
    [`POST ${DEVICE}/1234567890/rename`]: { code: 0 },
    [`POST ${SPACE}/create`]: { code: 0, data: 41 },
    [`POST ${SPACE}/createBind`]: () => (++bindings === 1 ? new Error('offline') : { code: 0 }),
  })
  await vi.waitFor(() => expect(nameField()?.value).toBe('智能喂食器_567890'))
  await tapButton('下一步')
  await vi.waitUntil(() => document.body.textContent!.includes('暂无可用空间'))
  await tapButton('创建新空间')
  await vi.waitUntil(() => document.body.textContent!.includes('猫舍'))
  await tapButton('完成')
  await vi.waitUntil(() => document.body.textContent!.includes('配置失败'))
  await tapButton('确定')
  // The page ignores a tap that follows the previous one too quickly, so tap until it is accepted.
  await vi.waitFor(async () => {
    await tapButton('完成')
    expect(bindings).toBe(2)
  })
  await vi.waitUntil(() => document.body.textContent!.includes('配置成功'))
  expect(getRequests(`${SPACE}/create`).map(({ body }) => body)).toEqual([
    { name: '智能喂食器_567890的空间', spaceTemplateId: 3 },
  ])
  expect(getRequests(`${SPACE}/createBind`)).toHaveLength(2)
})

test('only names a device that is already in a space', async () => {
  const { nameField } = openPage('productId=5&from=deviceAdd&spaceId=4', {
    [`POST ${DEVICE}/1234567890/rename`]: { code: 0 },
  })
  await vi.waitFor(() => expect(nameField()?.value).toBe('智能喂食器_567890'))
  await tapButton('完成')
  await vi.waitUntil(() => document.body.textContent!.includes('设备名称已保存！'))
})
