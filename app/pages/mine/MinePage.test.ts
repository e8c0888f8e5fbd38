import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clearAuthStorage, getUserInfo, patchUserInfo, saveLoginData } from '../../services/session'
import { stubBackend } from '../../testing/backend'
import { mountPage } from '../../testing/mount'
import MinePage from './MinePage.vue'

const USER = 'GET /app-api/member/user/get'
const SHARES = 'GET /app-api/pet/space/received_share/list'
const HOME = 'GET /app-api/pet/pet/getHomeInfo'

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  saveLoginData({ userId: 1, accessToken: 'a', refreshToken: 'b' })
})
afterEach(() => {
  clearAuthStorage()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('keeps a new name if an older reply arrives later', async () => {
  let sendReply = (_: unknown) => {}
  stubBackend({ [USER]: () => new Promise((resolve) => (sendReply = resolve)) })
  const { host } = mountPage(MinePage)
  await vi.waitFor(() => expect(host.textContent).toContain('获取中...'))
  patchUserInfo({ nickname: '阿林', name: '阿林' })
  sendReply({ code: 0, data: { id: 1, nickname: '小林', identityId: '48213906' } })
  await vi.waitFor(() => expect(host.textContent).toMatch(/阿林\s*ID: 48213906/))
  expect(getUserInfo()).toMatchObject({ nickname: '阿林', identityId: '48213906' })
})

test('shows the number of pending invitations, and no numbers for a guest', async () => {
  const createInvitation = (recipientStatus: number, expireTime: number) => ({ recipientStatus, expireTime })
  const expired = Date.now() - 1000
  stubBackend({
    [USER]: { code: 0, data: { id: 1, nickname: '小林' } },
    [HOME]: { code: 0, data: { devices: 8, pets: 5, plants: 2 } },
    [SHARES]: {
      code: 0,
      data: [createInvitation(3, 0), createInvitation(3, 5000), createInvitation(3, expired), createInvitation(1, 0)],
    },
  })
  const { host } = mountPage(MinePage)
  await vi.waitFor(() => expect(host.querySelector('.count')?.textContent).toMatch(/^\s*2\s*$/))
  expect(host.textContent).toMatch(/5\s*只/)
  clearAuthStorage()
  await vi.waitFor(() => expect(host.textContent).toMatch(/点击登录(.|\n)*0\s*只/))
  expect(host.querySelector('.count')).toBeNull()
})
