import { expect, test, vi } from 'vitest'
import { startBackend } from '../testing'
import { PUSH_CLIENTS } from './push'
import { Store } from './store'

test('limits the length and the number of the push ids that a user can save', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const backend = await startBackend()
  const { accessToken: token } = await backend.signIn('13800000001')
  const sendClientId = async (what: string, pushClientid: string) =>
    (await backend.call(`/app-api/member/uni/${what}`, { token, body: { pushClientid } })).code
  expect([await sendClientId('register', 'x'.repeat(200)), await sendClientId('bind', 'x'.repeat(200))]).toEqual([
    400, 400,
  ])
  for (let i = 0; i < 30; i++)
    expect([await sendClientId('register', `a${i}`), await sendClientId('bind', `b${i}`)]).toEqual([0, 0])
  await backend.stop()
  const store = new Store(backend.dataDir)
  const saved = store.open(PUSH_CLIENTS).getAllRecords()
  expect([saved.length, saved.at(-1)]).toEqual([20, { id: 'b29', userId: 1 }])
  await store.close()
})
