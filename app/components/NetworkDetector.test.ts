/*
 * Runs the connection check with fake timers and a scripted `fetch`, and compares the reports
 * together with the times at which they came. `open` clears the reports and mounts the detector on
 * a page; the tests then let time pass and change `replies` or the simulated phone. The phone, the
 * settings and the stubs are shared, so they are reset after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { settings } from '../settings'
import { pageStack } from '../shell/page-stack'
import { simulatedPhone } from '../shell/simulated-phone'
import { mountPage, unmountAll } from '../testing/mount'
import NetworkDetector from './NetworkDetector.vue'

/**
 * How the backend replies to the next requests. The last entry is repeated. A number is an HTTP status, "dead" is a
 * network error, and with "silent" there is no reply.
 */
let replies: (number | 'dead' | 'silent')[] = []
/** Every reported status, with the milliseconds since the page opened. */
let reports: [number, boolean][] = []
let probes = 0

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'info').mockImplementation(() => {})
  replies = [200]
  probes = 0
  vi.stubGlobal('fetch', (_: string, { method, signal }: RequestInit) => {
    expect(method).toBe('HEAD')
    probes++
    // Uses up one reply per request but leaves the last one in place, so `['dead', 200]` fails
    // once and succeeds from then on.
    const answer = replies.length > 1 ? replies.shift() : replies[0]
    if (typeof answer === 'number') return Promise.resolve(new Response(null, { status: answer }))
    if (answer === 'dead') return Promise.reject(new TypeError('no network'))
    // This request ends when the detector aborts it, which makes its timeout visible in the
    // reports.
    return new Promise((_, reject) => signal!.addEventListener('abort', reject))
  })
})
afterEach(() => {
  simulatedPhone.showApp()
  simulatedPhone.network = null
  Object.assign(settings, { runsInBrowserPage: false })
  unmountAll()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

async function open(props = {}, address?: string) {
  reports = []
  const start = Date.now()
  const onNetworkStatus = ({ connected }: { connected: boolean }) => void reports.push([Date.now() - start, connected])
  const host = defineComponent(() => () => h(NetworkDetector, { ...props, onNetworkStatus }))
  mountPage(host, address)
  await vi.advanceTimersByTimeAsync(0)
}
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

test('reports a working connection 2.5 s after the start and then at every interval', async () => {
  await open({ interval: 15_000 })
  await pass(32_000)
  // The interval doesn't count from the first report. The later ones are 15 s apart, but the
  // second comes 14 s after the first.
  expect(reports).toEqual([
    [2500, true],
    [16_500, true],
    [31_500, true],
  ])
})

// The first request goes out after 2.5 s, and a failed one is repeated 1 s later. Without a reply
// both run into a timeout of 5 s: 2.5 + 5 + 1 + 5 = 13.5 s.
test.each([
  ['a server error is a reply, too', [500], [[2500, true]]],
  ['one failed request is ignored', ['dead', 200], [[3500, true]]],
  ['two failed requests mean a lost connection', ['dead'], [[3500, false]]],
  ['requests without a reply mean a lost connection', ['silent'], [[13_500, false]]],
])('%s', async (_, nextReplies, expected) => {
  replies = nextReplies as typeof replies
  await open({ autoCheck: false })
  await pass(14_000)
  expect(reports).toEqual(expected)
})

test('reports a lost connection once, then checks every 2 s until it is restored', async () => {
  await open()
  await pass(3000)
  simulatedPhone.network = 'none'
  await pass(7000)
  expect(reports.slice(1)).toEqual([[3000, false]])
  // This one request comes from the first check. While the phone itself says that it has no
  // network, no more are sent.
  expect(probes).toBe(1)

  simulatedPhone.network = 'wifi'
  await pass(600)
  expect(reports.slice(2)).toEqual([
    [10_000, true],
    [10_500, true],
  ])
})

test('forgets the lost connection and the running check when the page is hidden, and checks again when it is shown', async () => {
  replies = ['dead']
  await open()
  await pass(4000)
  replies = ['silent']
  // The check at 5.5 s sends a request that gets no reply, so it is still running when the app is
  // hidden at 5.6 s.
  await pass(1600)
  expect(reports).toEqual([[3500, false]])

  simulatedPhone.hideApp()
  replies = [200]
  simulatedPhone.showApp()
  // The request without a reply times out after 10.5 s. Its result must be ignored.
  await pass(900)
  expect(reports).toHaveLength(1)
  await pass(8000)
  expect(reports.slice(1).every(([, connected]) => connected)).toBe(true)
  // Showing the app at 5.6 s starts a new check, which reports 1 s later.
  expect(reports[1][0]).toBe(6600)
})

test('sends no requests below the page for lost connections, or after its own page was closed', async () => {
  replies = ['dead']
  await open({}, '/pages/no-network/no-network')
  await pass(40_000)
  expect(probes).toBe(0)

  pageStack.splice(0)
  unmountAll()
  // After the page is gone, even a change that the phone announces must not be reported.
  simulatedPhone.network = 'none'
  await pass(40_000)
  expect(reports).toEqual([])
})

test('in a web page it trusts the browser and only measures the latency', async () => {
  Object.assign(settings, { runsInBrowserPage: true })
  replies = ['dead']
  await open()
  await pass(40_000)
  // The only request fails, but the report still says that there is a connection.
  expect(reports).toEqual([[1500, true]])
  expect(probes).toBe(1)
  // No time passes before the next line, so this change has to be reported at once, without a
  // request.
  simulatedPhone.network = 'none'
  expect(reports[1]).toEqual([40_000, false])
})
