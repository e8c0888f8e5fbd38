import { expect, vi } from 'vitest'
import { defineComponent, effectScope, h, watch } from 'vue'
import type { DeviceRecord } from '../../../data/devices/device'
import type { ThingModel } from '../../../data/devices/thing-model'
import { overlays, openQuestions, type Question, type ToastOptions } from '../../../shell/overlays'
import { stubBackend, type RecordedRequest } from '../../../testing/backend'
import { mountComponent } from '../../../testing/mount'
import { cards } from '../cards'
import CardSlot from '../cards/CardSlot.vue'
import { provideCardHost } from '../cards/host'
import { createDeviceLink, type DeviceLink } from './device-link'

/** A websocket that does what the test says. */
export class FakeSocket {
  static readonly OPEN = 1
  static all: FakeSocket[] = []
  static get newest(): FakeSocket {
    return this.all.at(-1)!
  }
  static get standing(): FakeSocket[] {
    return this.all.filter(({ readyState }) => readyState < 2)
  }

  readyState = 0
  sent: { id: string; topic: string; type: string }[] = []
  onopen: (() => void) | null = null
  onmessage: ((event: { data: string }) => void) | null = null
  onerror: (() => void) | null = null
  onclose: ((event: { code: number }) => void) | null = null

  constructor(readonly url: string) {
    FakeSocket.all.push(this)
  }

  open(): void {
    this.readyState = 1
    this.onopen?.()
  }
  send(text: string): void {
    this.sent.push(JSON.parse(text))
  }
  say(topic: string, payload: unknown): void {
    this.onmessage?.({ data: JSON.stringify({ topic, payload }) })
  }
  close(code = 1000): void {
    if (this.readyState === 3) return
    this.readyState = 3
    this.onclose?.({ code })
  }
  /** The network is gone: browsers report an error and then the close. */
  drop(): void {
    this.onerror?.()
    this.close(1006)
  }
}

export const device = (id: string, changes: Partial<DeviceRecord> = {}): DeviceRecord => ({
  id,
  name: `设备${id}`,
  productId: 'tank',
  productName: '',
  state: 'online',
  ...changes,
})

export const modelWith = (...ids: string[]) => ({
  properties: ids.map((id) => ({ id, name: id, valueType: { type: 'int' } })),
})

/** Hears for the newest home what its user is told and asked. */
let listening = effectScope(true)

/** A space with its backend: change `values` to change what a device says, `answers` to change how it is asked. */
export function openHome(devices: DeviceRecord[] = [device('a')], place = { petId: '', spaceId: '7' }) {
  vi.stubGlobal('WebSocket', FakeSocket)
  FakeSocket.all = []
  const values: Record<string, Record<string, unknown>> = {}
  const answers: Record<string, unknown> = {
    'GET /app-api/iot/device/getwstoken': { code: 0, data: 'token' },
  }
  answers['POST /app-api/iot/device/instance/state-detail'] = () => ({
    code: 0,
    data: devices.map(({ id, state }) => ({ id, state })),
  })
  for (const one of devices) {
    values[one.id] = {}
    const instance = `/app-api/iot/device/instance/${one.id}`
    answers[`GET ${instance}/detail`] = { code: 0, data: one }
    answers[`GET ${instance}/properties/latest`] = () => ({
      code: 0,
      data: Object.entries(values[one.id]).map(([property, value]) => ({ property, value })),
    })
    answers[`POST /app-api/iot/device/${one.id}/property/set`] = ({ body }: RecordedRequest) => {
      const { propertyId, value } = body as { propertyId: string; value: unknown }
      values[one.id] = { ...values[one.id], [propertyId]: value }
      return { code: 0, data: [values[one.id]] }
    }
    answers[`GET /app-api/iot/device/product/${one.productId}`] ??= { code: 0, data: { metadata: modelWith() } }
  }
  const calls = stubBackend(answers)
  // A real body takes real time to read, which faked timers do not wait for.
  vi.spyOn(Response, 'json').mockImplementation((body) =>
    Object.assign(new Response(), { text: async () => JSON.stringify(body) }),
  )
  const toasts: ToastOptions[] = []
  const showMessagePopup = vi.fn()
  const showConfirm = vi.fn(async (_: Question) => true)

  listening.stop()
  listening = effectScope(true)
  listening.run(() => {
    const at = { flush: 'sync' } as const
    watch(
      () => overlays.toast,
      (toast) => toast && toasts.push(toast),
      at,
    )
    watch(
      () => openQuestions.length,
      async () => {
        const { question, answer } = openQuestions.pop() ?? {}
        if (!question) return
        const isAgreed = await showConfirm(question)
        if (isAgreed) await question.operation?.()
        answer!(isAgreed)
      },
      at,
    )
  })

  return {
    place: () => place,
    devices,
    values,
    answers,
    calls,
    toasts,
    showMessagePopup,
    showConfirm,
    openLink: () => createDeviceLink({ place: () => place, readings: () => [], showMessagePopup }),
    readings: (id: string) => calls.filter(({ path }) => path.endsWith(`/${id}/properties/latest`)),
    /** What devices were told: which, what, and how. */
    writes: () =>
      calls
        .filter(({ path }) => path.endsWith('/property/set'))
        .map(({ path, body }) => {
          const { propertyId, value } = body as { propertyId: string; value: unknown }
          return [path.split('/')[4], propertyId, value]
        }),
  }
}

/**
 * One card of the space page, drawn with a device "a" whose values are given; its product has these properties, and
 * what `model` adds. Tap it, then look at `writes()`, at what it
 * `shows` and at `host`; change `values.a` and call `link.refresh()` for news from the device.
 */
export async function openCard(
  id: string,
  values: Record<string, unknown>,
  home = openHome(),
  model: Partial<ThingModel> = {},
) {
  const card = cards.find((one) => one.id === id)!
  // Products are asked for once in a run: each card gets one of its own.
  const productId = `product-${++products}`
  const metadata = { ...modelWith(...Object.keys(values)), ...model }
  home.answers[`GET /app-api/iot/device/product/${productId}`] = { code: 0, data: { metadata } }
  for (const one of home.devices) one.productId = productId
  Object.assign(home.values.a, values)
  const trackOperation = vi.fn()
  let link!: DeviceLink
  const page = defineComponent(() => {
    link = home.openLink()
    // Some cards ask what another one does.
    const [device] = [card, ...cards.filter((one) => one !== card)].map(link.deviceFor)
    provideCardHost({ link, place: home.place, trackOperation })
    return () => h(CardSlot, { card: card.component, device })
  })
  const { host } = mountComponent(page)
  await link.takeDevices(home.devices)
  // Some cards are loaded on demand.
  await vi.waitFor(() => expect(host.querySelector('.card')).toBeTruthy(), 10_000)
  /** Waits until the user is told this. */
  const shows = (title: string) =>
    vi.waitFor(() => expect(home.toasts).toContainEqual(expect.objectContaining({ title })))
  return { ...home, host, link, shows, trackOperation }
}
let products = 0

/** An answer that waits until the test lets it go. */
export function delayed() {
  const waiting: ((reply: unknown) => void)[] = []
  return {
    answer: () => new Promise((resolve) => waiting.push(resolve)),
    /** Lets the answer to call number `index` go. */
    reply: (index: number, reply: unknown) => waiting[index](reply),
  }
}
