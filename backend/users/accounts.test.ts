import { expect, test } from 'vitest'
import { startSharedBackend } from '../testing'

const XIAOLIN = '13800000001'
const FRIEND = '13800000003'
const NEW = '13800000077'
const CHANGE_NUMBER = 2

const backend = await startSharedBackend()

test('removes all data of a deleted account, also for friends and for the next owner of the mobile number', async () => {
  const [{ accessToken: token }, friend] = await Promise.all([XIAOLIN, FRIEND].map(backend.signIn))
  const countRecords = async (path: string, of: string) => (await backend.call(path, { token: of })).data.total
  const shared = await countRecords('/app-api/pet/space/page', friend!.accessToken)
  const notices = async () =>
    JSON.stringify((await backend.call('/app-api/system/notify-message/my-page', { token: friend!.accessToken })).data)
  await backend.call('/app-api/community/follow', { token, body: { userId: friend!.userId } })
  expect(await notices()).toContain('小林')

  const deleteAccount = () => backend.call('/app-api/member/user/delete', { token, method: 'PUT', body: {} })
  expect((await deleteAccount()).code).toBe(0)
  // The app repeats the request because the reply was lost.
  expect((await deleteAccount()).code).toBe(0)
  expect((await backend.call('/app-api/member/user/get', { token })).code).toBe(401)
  expect(await countRecords('/app-api/pet/space/page', friend!.accessToken)).toBe(shared - 1)
  expect(await notices()).not.toContain('小林')

  const next = await backend.signIn(XIAOLIN)
  expect(next.userId).not.toBe(1)
  for (const path of ['pet/space/page', 'pet/pet/page', 'member/point/record/page', 'promotion/coupon/page']) {
    expect([path, await countRecords(`/app-api/${path}`, next.accessToken)]).toEqual([path, 0])
  }
})

test('needs correct codes from both mobile numbers to change the number, and signs out other phones', async () => {
  const [other, { accessToken: token }] = [await backend.signIn(XIAOLIN), await backend.signIn(XIAOLIN)]
  const wechat = { code: 'somebody', type: 32, userId: 1 }
  await backend.call('/app-api/member/auth/social-login-and-bind', { token: other.accessToken, body: wechat })
  const sendCode = async (mobile: string): Promise<string> => {
    await backend.call('/app-api/member/auth/send-sms-code', { body: { mobile, scene: CHANGE_NUMBER } })
    return (await backend.callTestRoute(`sms?mobile=${mobile}`)).code
  }
  const change = async (mobile: string, code: string, oldCode: string) =>
    (
      await backend.call('/app-api/member/user/update-mobile', {
        token,
        method: 'PUT',
        body: { mobile, code, oldCode },
      })
    ).msg
  const [oldCode, code] = [await sendCode(XIAOLIN), await sendCode(NEW)]
  const wrong = (right: string) => (right === '0000' ? '1111' : '0000')

  // Only somebody who can read the codes of a number learns that it is registered.
  expect(await change(FRIEND, code, oldCode)).toBe('验证码已失效，请重新获取')
  expect(await change(FRIEND, await sendCode(FRIEND), oldCode)).toBe('该手机号已被其他账号使用')
  expect(await change(NEW, wrong(code), oldCode)).toBe('验证码不正确')
  expect(await change(NEW, code, wrong(oldCode))).toBe('验证码不正确')
  expect(await change(NEW, code, oldCode)).toBe('')

  const codeOf = async (path: string, from?: string, body?: unknown) =>
    (await backend.call(`/app-api/member/${path}`, { token: from, body })).code
  expect([await codeOf('user/get', token), await codeOf('user/get', other.accessToken)]).toEqual([0, 401])
  expect(await codeOf(`auth/refresh-token?refreshToken=${other.refreshToken}`, undefined, {})).toBe(401)
  const { data } = await backend.call('/app-api/member/auth/social-login-for-bind', { body: wechat })
  expect(data.accessToken).toBeUndefined()
  expect((await backend.signIn(NEW)).userId).toBe(1)
})
