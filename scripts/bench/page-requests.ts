import { buildApiUrl } from '../../app/services/environment'
import { getRequestHeaders, request } from '../../app/services/request'

const PATH = '/app-api/member/app/agreement/latest'
const QUERY = 'type=user_agreement'

const sendWithApp = () => request({ url: PATH, data: { type: 'user_agreement' } })
const sendWithFetch = async () =>
  (await fetch(`${buildApiUrl(PATH)}?${QUERY}`, { headers: getRequestHeaders() })).json()

async function measureTime(sendRequest: () => Promise<unknown>, times: number) {
  const started = performance.now()
  for (let i = 0; i < times; i++) await sendRequest()
  return performance.now() - started
}

/**
 * Compares the app's `request()` with a plain `fetch()`. Returns the time in ms for 1000 requests with each of them.
 * They take turns, so that a slow moment of the machine affects both.
 */
async function compareRequestTimes() {
  const totals = { ours: 0, bare: 0 }
  await measureTime(sendWithFetch, 50)
  await measureTime(sendWithApp, 50)
  for (let round = 0; round < 20; round++) {
    totals.ours += await measureTime(sendWithApp, 50)
    totals.bare += await measureTime(sendWithFetch, 50)
  }
  return totals
}

Object.assign(window, { compareRequestTimes })
