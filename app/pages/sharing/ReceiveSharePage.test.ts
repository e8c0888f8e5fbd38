import { beforeEach, expect, test, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { hideToast } from '../../shell/overlays'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import ReceiveSharePage from './ReceiveSharePage.vue'

const LOOK_UP = 'POST /app-api/pet/space/share/wxinfo'
const INVITATION = { code: 0, data: { shareId: 1, sharerUserName: '小林', spaceId: 4, spaceName: '客厅鱼缸' } }
const seen = (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text))

beforeEach(hideToast)

test.each([
  ['', INVITATION, '请确认分享链接是否正确'],
  ['?code=b&shareCode=a', { code: 404, msg: '分享已过期' }, '该分享已超过有效期'],
  ['?share_code=a', { code: 1004, msg: '对方已取消这次分享' }, '对方已取消这次分享'],
  ['?code=a', new Error(), '刷新重试'],
  ['?code=a', INVITATION, '邀请你加入'],
])('opened with "%s" it shows what became of the invitation', async (query, answer, text) => {
  const calls = stubBackend({ [LOOK_UP]: answer })
  mountPage(ReceiveSharePage, `/pages/test/test${query}`)
  await seen(text)
  expect(calls.every((call) => call.query.shareCode === 'a' && !call.headers.authorization)).toBe(true)
})

test('a code cannot lead the request elsewhere; a refused joining says why and can be tried again', async () => {
  saveLoginData({ userId: 1, accessToken: 'a' })
  const code = encodeURIComponent('../revoke/7?x=')
  const ACCEPT = `POST /app-api/pet/space/share/accept/${code}`
  let isAllowed = false
  stubBackend({ [LOOK_UP]: INVITATION, [ACCEPT]: () => (isAllowed ? { code: 0 } : { code: 1004, msg: '邀请已失效' }) })
  mountPage(ReceiveSharePage, `/pages/test/test?shareCode=${code}`)
  await seen('客厅鱼缸')
  await tapButton('加入空间')
  await seen('确定要接收"客厅鱼缸"的分享吗？')
  await tapButton('确定')
  await seen('邀请已失效')
  isAllowed = true
  await tapButton('确定')
  await seen('已加入空间')
})
