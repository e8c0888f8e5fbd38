import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { stubBackend } from '../../testing/backend'
import { mountPage } from '../../testing/mount'
import DeviceInfoPage from './DeviceInfoPage.vue'

const DEVICE = '/app-api/iot/device/instance/1'
const replyLater = (reply: unknown) => new Promise((resolve) => setTimeout(resolve, 60, reply))

beforeEach(() => saveLoginData({ userId: 1, accessToken: 'a' }))
afterEach(() => vi.unstubAllGlobals())

test.each([
  ['the latest state', { code: 0, data: { value: 'offline' } }, '离线'],
  ['a state that is sent as a plain text', () => replyLater({ code: 0, data: 'notActive' }), '未激活'],
  ['the state of the device record if the latest one has an unknown form', { code: 0, data: 7 }, '在线'],
  ['the state of the device record if the latest one cannot be loaded', () => replyLater(new Error()), '在线'],
])('shows %s', async (_, reply, expectedState) => {
  stubBackend({
    [`GET ${DEVICE}/detail`]: {
      code: 0,
      data: { id: '1', state: { value: 'online' }, createTime: 0, onlineTime: 1e12 },
    },
    [`GET ${DEVICE}/state`]: reply,
  })
  const { host } = mountPage(DeviceInfoPage, '/pages/test/test?deviceId=1')
  const getLabels = () => [...host.querySelectorAll('dt')].map((element) => element.textContent)
  await vi.waitUntil(() => getLabels().length)
  expect(host.querySelector('.state')!.textContent).toBe(expectedState)
  expect(getLabels().slice(-1)).toEqual(['最后上线'])
  expect(getLabels()).not.toContain('创建时间')
})
