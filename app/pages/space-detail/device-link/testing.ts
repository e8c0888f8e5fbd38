import { expect, vi } from 'vitest'
import { defineComponent, effectScope, h, watch } from 'vue'
import type { DeviceRecord } from '../../../data/devices/device'
import type { ThingModel } from '../../../data/devices/thing-model'
import { overlays, openQuestions, type Question, type ToastOptions } from '../../../shell/overlays'
import { stubBackend, type RecordedRequest } from '../../../testing/backend'
import { mountComponent } from '../../../testing/mount'
import { cards } from '../cards'
import CardSlot from '../cards/CardSlot.vue'
import { provideCardContext } from '../cards/card-context'
import { createDeviceLink, type DeviceLink } from './device-link'

/** Replaces the browser's websocket in tests. The test opens and closes it, and decides which messages arrive. */
export class FakeDeviceSocket {
  static readonly OPEN = 1
  static all: FakeDeviceSocket[] = []
  static get newest(): FakeDeviceSocket {
    return this.all.at(-1)!
  }
  static get openSockets(): FakeDeviceSocket[] {
    return this.all.filter(({ readyState }) => readyState < 2)
  }

  readyState = 0
  sent: { id: string; topic: string; type: string }[] = []
  onopen?: () => void
  onmessage?: (event: { data: string }) => void
  onerror?: () => void
  onclose?: (event: { code: number }) => void

  constructor(readonly url: string) {
    FakeDeviceSocket.all.push(this)
  }

  acceptConnection(): void {
    this.readyState = 1
    this.onopen?.()
  }
  send(text: string): void {
    this.sent.push(JSON.parse(text))
  }
  /** Simulates a message from the backend. */
  receiveMessage(topic: string, payload: unknown): void {
    this.onmessage?.({ data: JSON.stringify({ topic, payload }) })
  }
  close(code = 1000): void {
    if (this.readyState === 3) return
    this.readyState = 3
    this.onclose?.({ code })
  }
  /** Simulates a lost connection, for which browsers send an `error` event and then a `close` event. */
  breakConnection(): void {
    this.onerror?.()
    this.close(1006)
  }
}

export const createDeviceRecord = (id: string, changes: Partial<DeviceRecord> = {}): DeviceRecord => ({
  id,
  name: `设备${id}`,
  productId: 'tank',
  productName: '',
  state: 'online',
  ...changes,
})

/** Creates a thing model with these properties. */
export const createThingModel = (...propertyIds: string[]) => ({
  properties: propertyIds.map((id) => ({ id, name: id, valueType: { type: 'int' } })),
})

/** Records the toasts and answers the dialogs of the latest test space. */
let overlayWatchers = effectScope(true)

/**
 * Creates a space with devices and a simulated backend. A test changes `values` to change what the devices report, and
 * `replies` to change how the backend replies.
 */
export function createTestSpace(
  devices: DeviceRecord[] = [createDeviceRecord('a')],
  petAndSpaceIds = { petId: '', spaceId: '7' },
) {
  vi.stubGlobal('WebSocket', FakeDeviceSocket)
  FakeDeviceSocket.all = []
  const values: Record<string, Record<string, unknown>> = {}
  const replies: Record<string, unknown> = {
    'GET /app-api/iot/device/getwstoken': { code: 0, data: 'token' },
  }
  replies['POST /app-api/iot/device/instance/state-detail'] = () => ({
    code: 0,
    data: devices.map(({ id, state }) => ({ id, state })),
  })
  for (const record of devices) {
    values[record.id] = {}
    const instance = `/app-api/iot/device/instance/${record.id}`
    replies[`GET ${instance}/detail`] = { code: 0, data: record }
    replies[`GET ${instance}/properties/latest`] = () => ({
      code: 0,
      data: Object.entries(values[record.id]).map(([property, value]) => ({ property, value })),
    })
    replies[`POST /app-api/iot/device/${record.id}/property/set`] = ({ body }: RecordedRequest) => {
      const { propertyId, value } = body as { propertyId: string; value: unknown }
      values[record.id] = { ...values[record.id], [propertyId]: value }
      return { code: 0, data: [values[record.id]] }
    }
    replies[`GET /app-api/iot/device/product/${record.productId}`] ??= {
      code: 0,
      data: { metadata: createThingModel() },
    }
  }
  const requests = stubBackend(replies)
  // Reading the body of a real response takes time, and fake timers don't wait for that.
  vi.spyOn(Response, 'json').mockImplementation((body) =>
    Object.assign(new Response(), { text: async () => JSON.stringify(body) }),
  )
  const toasts: ToastOptions[] = []
  const showMessagePopup = vi.fn()
  const showConfirm = vi.fn(async (_: Question) => true)

  overlayWatchers.stop()
  overlayWatchers = effectScope(true)
  overlayWatchers.run(() => {
    const watchOptions = { flush: 'sync' } as const
    watch(
      () => overlays.toast,
      (toast) => toast && toasts.push(toast),
      watchOptions,
    )
    watch(
      () => openQuestions.length,
      async () => {
        const { question, closeQuestion } = openQuestions.pop() ?? {}
        if (!question) return
        const isAgreed = await showConfirm(question)
        if (isAgreed) await question.onConfirm?.()
        closeQuestion!(isAgreed)
      },
      watchOptions,
    )
  })

  const getPetAndSpaceIds = () => petAndSpaceIds
  return {
    getPetAndSpaceIds,
    devices,
    values,
    replies,
    requests,
    toasts,
    showMessagePopup,
    showConfirm,
    connectToDevices: () => createDeviceLink({ getPetAndSpaceIds, getSensorDeviceIds: () => [], showMessagePopup }),
    /** Returns the requests for the values of a device. */
    getValueRequests: (deviceId: string) =>
      requests.filter(({ path }) => path.endsWith(`/${deviceId}/properties/latest`)),
    /** Returns all property writes so far, as device id, property id and value. */
    getPropertyWrites: () =>
      requests
        .filter(({ path }) => path.endsWith('/property/set'))
        .map(({ path, body }) => {
          const { propertyId, value } = body as { propertyId: string; value: unknown }
          return [path.split('/')[4], propertyId, value]
        }),
  }
}

/**
 * Shows one card of the space page for a device "a" with the given property values. Its product has these properties
 * and whatever `model` adds.
 *
 * A test taps the card in `host`, then checks the written properties and the toasts. To simulate new values from the
 * device, it changes `values.a` and calls `link.refresh()`.
 */
export async function openCard(
  id: string,
  values: Record<string, unknown>,
  space = createTestSpace(),
  model: Partial<ThingModel> = {},
) {
  const card = cards.find((spaceCard) => spaceCard.id === id)!
  // Each card gets its own product, because the thing model of a product is loaded only once.
  const productId = `product-${++products}`
  const metadata = { ...createThingModel(...Object.keys(values)), ...model }
  space.replies[`GET /app-api/iot/device/product/${productId}`] = { code: 0, data: { metadata } }
  for (const record of space.devices) record.productId = productId
  Object.assign(space.values.a, values)
  const trackOperation = vi.fn()
  let link!: DeviceLink
  const page = defineComponent(() => {
    link = space.connectToDevices()
    // Registers all cards, not only the one to test, because some cards show what the device of another card does.
    const [device] = [card, ...cards.filter((otherCard) => otherCard !== card)].map(link.addCard)
    provideCardContext({ link, getPetAndSpaceIds: space.getPetAndSpaceIds, trackOperation })
    return () => h(CardSlot, { card: card.component, device })
  })
  const { host } = mountComponent(page)
  await link.setDevices(space.devices)
  // The code of some cards is loaded on demand.
  await vi.waitFor(() => expect(host.querySelector('.card')).toBeTruthy(), 10_000)
  /** Waits until a toast with this title has been shown. */
  const waitForToast = (title: string) =>
    vi.waitFor(() => expect(space.toasts).toContainEqual(expect.objectContaining({ title })))
  return { ...space, host, link, waitForToast, trackOperation }
}
let products = 0

/** Creates replies that arrive when the test says so. */
export function createDelayedReplies() {
  const pendingReplies: ((reply: unknown) => void)[] = []
  return {
    waitForReply: () => new Promise((resolve) => pendingReplies.push(resolve)),
    /** Sends the reply to request number `requestIndex`, counted from 0. */
    sendReply: (requestIndex: number, reply: unknown) => pendingReplies[requestIndex](reply),
  }
}
