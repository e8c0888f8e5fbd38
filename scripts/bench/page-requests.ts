import { buildApiUrl } from '../../app/services/environment'
import { getRequestHeaders, request } from '../../app/services/request'

const PATH = '/app-api/member/app/agreement/latest'
const QUERY = 'type=user_agreement'

const sendRequestWithAppCode = () => request({ url: PATH, data: { type: 'user_agreement' } })
const sendRequestWithFetch = async () =>
  (await fetch(`${buildApiUrl(PATH)}?${QUERY}`, { headers: getRequestHeaders() })).json()

async function measureRequests(sendRequest: () => Promise<unknown>, count: number) {
  const started = performance.now()
  for (let i = 0; i < count; i++) await sendRequest()
  return performance.now() - started
}

/**
 * Compares the app's `request()` with a plain `fetch()`. Returns the time in ms for 1000 requests with each of them.
 * They take turns, so that a slow moment of the machine affects both.
 */
async function compareRequestTimes() {
  const totals = { appTime: 0, fetchTime: 0 }
  await measureRequests(sendRequestWithFetch, 50)
  await measureRequests(sendRequestWithAppCode, 50)
  for (let round = 0; round < 20; round++) {
    totals.appTime += await measureRequests(sendRequestWithAppCode, 50)
    totals.fetchTime += await measureRequests(sendRequestWithFetch, 50)
  }
  return totals
}

Object.assign(window, { compareRequestTimes })
