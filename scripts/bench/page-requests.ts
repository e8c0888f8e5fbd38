import { buildApiUrl } from '../../app/services/environment'
import { getRequestHeaders, request } from '../../app/services/request'

const PATH = '/app-api/member/app/agreement/latest'
const QUERY = 'type=user_agreement'

const ours = () => request({ url: PATH, data: { type: 'user_agreement' } })
const bare = async () => (await fetch(`${buildApiUrl(PATH)}?${QUERY}`, { headers: getRequestHeaders() })).json()

async function time(call: () => Promise<unknown>, times: number) {
  const started = performance.now()
  for (let i = 0; i < times; i++) await call()
  return performance.now() - started
}

/** ms for 1000 calls each, in turns so that a busy moment hits both. */
async function measure() {
  const total = { ours: 0, bare: 0 }
  await time(bare, 50)
  await time(ours, 50)
  for (let turn = 0; turn < 20; turn++) {
    total.ours += await time(ours, 50)
    total.bare += await time(bare, 50)
  }
  return total
}

Object.assign(window, { measure })
