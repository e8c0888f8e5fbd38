import { expect, test, vi } from 'vitest'
import { startBackend } from '../testing'
import { PUSH_CLIENTS } from './push'
import { Store } from './store'

test('who makes phones known for push messages cannot fill the backend with them', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const backend = await startBackend()
  const { accessToken: token } = await backend.signIn('13800000001')
  const tell = async (what: string, pushClientid: string) =>
    (await backend.call(`/app-api/member/uni/${what}`, { token, body: { pushClientid } })).code
  expect([await tell('register', 'x'.repeat(200)), await tell('bind', 'x'.repeat(200))]).toEqual([400, 400])
  for (let i = 0; i < 30; i++) expect([await tell('register', `a${i}`), await tell('bind', `b${i}`)]).toEqual([0, 0])
  await backend.stop()
  const store = new Store(backend.dataDir)
  const kept = store.open(PUSH_CLIENTS).all()
  expect([kept.length, kept.at(-1)]).toEqual([20, { id: 'b29', userId: 1 }])
  await store.close()
})
