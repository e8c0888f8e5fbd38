import { expect, test, vi } from 'vitest'
import { buildServer } from '../server'
import { createDataDir } from '../testing'

test('locks out a phone that guesses SMS codes, but not the owner of the number', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // Noon, because the limits end at midnight.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date().setHours(12) })
  const server = await buildServer({ dataDir: createDataDir(), control: true })
  const mobile = '13800000001'
  const call = (path: string, payload: object, remoteAddress = '192.168.1.20', cookie = '') =>
    server.inject({
      method: 'POST',
      url: `/api/app-api/member/auth/${path}`,
      payload,
      remoteAddress,
      headers: { cookie },
    })
  const auth = async (...request: Parameters<typeof call>) => (await call(...request)).json().msg
  const send = () => {
    vi.setSystemTime(Date.now() + 61_000)
    return auth('send-sms-code', { mobile, scene: 1 })
  }
  const code = async () => (await server.inject(`/control/sms?mobile=${mobile}`)).json().code
  const signIn = async (from: string, guess?: string) =>
    auth('sms-login', { mobile, code: guess ?? (await code()) }, from)

  await send()
  const { headers } = await call('sms-login', { mobile, code: await code() })
  const cookie = String(headers['set-cookie']).split(';')[0]

  /** Requests new codes from each phone and enters wrong ones, until the phone is locked out. */
  const guess = async (...phones: string[]) => {
    for (const from of phones)
      for (let i = 0; i < 25; i++) {
        if (i % 5 === 0) await send()
        await signIn(from, 'wrong')
      }
  }
  await guess('192.168.1.66')
  expect(await signIn('192.168.1.66')).toBe('验证码错误次数过多，请明天再试')
  expect(await signIn('192.168.1.21')).toBe('')

  // After guesses from many addresses, only phones that have signed in before can go on.
  await guess(...Array.from({ length: 6 }, (_, i) => `192.168.1.${100 + i}`))
  expect(await signIn('192.168.1.200')).toBe('验证码错误次数过多，请明天再试')
  const typed = await code()
  // Somebody else requests a code while the owner is typing this one.
  await send()
  expect(await signIn('192.168.1.20', typed)).toBe('')
  // The same phone in another network, recognised by its cookie.
  await send()
  expect(await auth('sms-login', { mobile, code: await code() }, '192.168.1.201', cookie)).toBe('')
  await server.close()
  vi.useRealTimers()
})
