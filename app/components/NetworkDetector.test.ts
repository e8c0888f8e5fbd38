import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { settings } from '../settings'
import { pageStack } from '../shell/page-stack'
import { simulatedPhone } from '../shell/simulated-phone'
import { mountPage, unmountAll } from '../testing/mount'
import NetworkDetector from './NetworkDetector.vue'

/** How the backend answers the next probes; the last one stays. Seconds make it slow. */
let answers: (number | 'dead' | 'silent')[] = []
/** Each report with the milliseconds since the page opened. */
let told: [number, boolean][] = []
let probes = 0

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'info').mockImplementation(() => {})
  answers = [200]
  probes = 0
  vi.stubGlobal('fetch', (_: string, { method, signal }: RequestInit) => {
    expect(method).toBe('HEAD')
    probes++
    const answer = answers.length > 1 ? answers.shift() : answers[0]
    if (typeof answer === 'number') return Promise.resolve(new Response(null, { status: answer }))
    if (answer === 'dead') return Promise.reject(new TypeError('no network'))
    return new Promise((_, reject) => signal!.addEventListener('abort', reject))
  })
})
afterEach(() => {
  simulatedPhone.show()
  simulatedPhone.network = null
  Object.assign(settings, { runsInBrowserPage: false })
  unmountAll()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

async function open(props = {}, address?: string) {
  told = []
  const start = Date.now()
  const onNetworkStatus = ({ connected }: { connected: boolean }) => void told.push([Date.now() - start, connected])
  const host = defineComponent(() => () => h(NetworkDetector, { ...props, onNetworkStatus }))
  mountPage(host, address)
  await vi.advanceTimersByTimeAsync(0)
}
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

test('while all is well it says so 2.5 s after the start and then at every interval', async () => {
  await open({ interval: 15_000 })
  await pass(32_000)
  expect(told).toEqual([
    [2500, true],
    [16_500, true],
    [31_500, true],
  ])
})

test.each([
  ['an error of the server is an answer', [500], [[2500, true]]],
  ['one lost probe is forgiven', ['dead', 200], [[3500, true]]],
  ['two lost probes are an outage', ['dead'], [[3500, false]]],
  ['so is silence', ['silent'], [[13_500, false]]],
])('%s', async (_, replies, expected) => {
  answers = replies as typeof answers
  await open({ autoCheck: false })
  await pass(14_000)
  expect(told).toEqual(expected)
})

test('an outage is told once; then it looks every 2 s until the connection is back', async () => {
  await open()
  await pass(3000)
  simulatedPhone.network = 'none'
  await pass(7000)
  expect(told.slice(1)).toEqual([[3000, false]])
  expect(probes).toBe(1)

  simulatedPhone.network = 'wifi'
  await pass(600)
  expect(told.slice(2)).toEqual([
    [10_000, true],
    [10_500, true],
  ])
})

test('leaving the page forgets the outage and the check under way; coming back checks again', async () => {
  answers = ['dead']
  await open()
  await pass(4000)
  answers = ['silent']
  await pass(1600)
  expect(told).toEqual([[3500, false]])

  simulatedPhone.hide()
  answers = [200]
  simulatedPhone.show()
  // The silent probe gives up at 10.5 s and changes nothing.
  await pass(900)
  expect(told).toHaveLength(1)
  await pass(8000)
  expect(told.slice(1).every(([, connected]) => connected)).toBe(true)
  expect(told[1][0]).toBe(6600)
})

test('it is quiet beneath the page for lost networks, and after its own page has gone', async () => {
  answers = ['dead']
  await open({}, '/pages/no-network/no-network')
  await pass(40_000)
  expect(probes).toBe(0)

  pageStack.splice(0)
  unmountAll()
  simulatedPhone.network = 'none'
  await pass(40_000)
  expect(told).toEqual([])
})

test('as a guest in a browser page it trusts the browser and only measures', async () => {
  Object.assign(settings, { runsInBrowserPage: true })
  answers = ['dead']
  await open()
  await pass(40_000)
  expect(told).toEqual([[1500, true]])
  expect(probes).toBe(1)
  simulatedPhone.network = 'none'
  expect(told[1]).toEqual([40_000, false])
})
