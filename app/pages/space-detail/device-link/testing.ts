import { vi } from 'vitest'
import type { CustomToastOptions } from '../../../composables/useFeedback'
import type { DeviceRecord } from '../../../data/device'
import { stubBackend, type RecordedCall } from '../../../testing/backend'
import { createDeviceLink } from './device-link'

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

/** A space with its backend: change `values` to change what a device says, `answers` to change how it is asked. */
export function openHome(devices: DeviceRecord[] = [device('a')], place = { petId: '', spaceId: '7' }) {
  vi.stubGlobal('WebSocket', FakeSocket)
  FakeSocket.all = []
  const values: Record<string, Record<string, unknown>> = {}
  const answers: Record<string, unknown> = {
    'GET /app-api/iot/device/getwstoken': { code: 0, data: 'token' },
  }
  for (const one of devices) {
    values[one.id] = {}
    const instance = `/app-api/iot/device/instance/${one.id}`
    answers[`GET ${instance}/detail`] = { code: 0, data: one }
    answers[`GET ${instance}/state`] = { code: 0, data: one.state }
    answers[`GET ${instance}/properties/latest`] = () => ({
      code: 0,
      data: Object.entries(values[one.id]).map(([property, value]) => ({ property, value })),
    })
    answers[`POST /app-api/iot/device/${one.id}/property/set`] = ({ body }: RecordedCall) => {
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
  const toasts: (CustomToastOptions | 'hide')[] = []
  const showMessagePopup = vi.fn()
  const showConfirm = vi.fn(async () => true)

  const openLink = () =>
    createDeviceLink({
      feedback: { show: (toast) => toasts.push(toast), hide: () => toasts.push('hide'), showConfirm },
      place: () => place,
      getEventConfig: (eventId) => ({ name: eventId, description: '', level: 'info' }),
      showMessagePopup,
    })

  return {
    devices,
    values,
    answers,
    calls,
    toasts,
    showMessagePopup,
    showConfirm,
    openLink,
    readings: (id: string) => calls.filter(({ path }) => path.endsWith(`/${id}/properties/latest`)),
    writes: () => calls.filter(({ path }) => path.endsWith('/property/set')),
  }
}

/** An answer that waits until the test lets it go. */
export function delayed() {
  const waiting: ((reply: unknown) => void)[] = []
  return {
    answer: () => new Promise((resolve) => waiting.push(resolve)),
    /** Lets the answer to call number `index` go. */
    reply: (index: number, reply: unknown) => waiting[index](reply),
  }
}
