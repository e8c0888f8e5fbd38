import { beforeEach, expect, test, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { hideToast } from '../../shell/overlays'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import ReceiveSharePage from './ReceiveSharePage.vue'

const LOOK_UP = 'POST /app-api/pet/space/share/wxinfo'
const INVITATION = { code: 0, data: { shareId: 1, sharerUserName: '小林', spaceId: 4, spaceName: '客厅鱼缸' } }
const waitForText = (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text))

beforeEach(hideToast)

test.each([
  ['', INVITATION, '请确认分享链接是否正确'],
  ['?code=b&shareCode=a', { code: 404, msg: '分享已过期' }, '该分享已超过有效期'],
  ['?share_code=a', { code: 1004, msg: '对方已取消这次分享' }, '对方已取消这次分享'],
  ['?code=a', new Error(), '刷新重试'],
  ['?code=a', INVITATION, '邀请你加入'],
])('opened with "%s", it shows the invitation or why it can\'t be accepted', async (query, reply, text) => {
  const requests = stubBackend({ [LOOK_UP]: reply })
  mountPage(ReceiveSharePage, `/pages/test/test${query}`)
  await waitForText(text)
  expect(requests.every((request) => request.query.shareCode === 'a' && !request.headers.authorization)).toBe(true)
})

test('encodes the share code in the request, and can try again after an error', async () => {
  saveLoginData({ userId: 1, accessToken: 'a' })
  const code = encodeURIComponent('../revoke/7?x=')
  const ACCEPT = `POST /app-api/pet/space/share/accept/${code}`
  let isAllowed = false
  stubBackend({ [LOOK_UP]: INVITATION, [ACCEPT]: () => (isAllowed ? { code: 0 } : { code: 1004, msg: '邀请已失效' }) })
  mountPage(ReceiveSharePage, `/pages/test/test?shareCode=${code}`)
  await waitForText('客厅鱼缸')
  await tapButton('加入空间')
  await waitForText('确定要接收"客厅鱼缸"的分享吗？')
  await tapButton('确定')
  await waitForText('邀请已失效')
  isAllowed = true
  await tapButton('确定')
  await waitForText('已加入空间')
})
