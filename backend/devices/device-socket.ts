import type { WebSocket } from '@fastify/websocket'
import { DEVICE } from '../../app/services/endpoints/devices'
import { type Backend, ok, publicRoute } from '../core/routes'
import { type DeviceValues, getDeviceValues } from './device-simulation'
import { type Device, DEVICES, createSpaceAccess } from '../spaces/space-access'
import { readAccessToken } from '../core/request-limits'
import { createSocketRegistry, sendFrame } from '../core/sockets'
import { createToken, POLICY_VIOLATION, createSessions } from '../users/sessions'
import { runPeriodically } from '../core/run-periodically'
import { defineTable } from '../core/store'

const TOKEN_LIFETIME_MS = 60_000
const UPDATE_INTERVAL_MS = 1000
/** Maximum number of topics that one websocket can subscribe to. The page of the largest space needs fewer. */
const MAX_TOPICS = 1000
const MAX_PENDING_FRAMES = 3 * MAX_TOPICS
const MAX_TOPIC_LENGTH = 200

/**
 * Tokens that open the websocket. They are part of its URL, where others can easily see them, so they expire after a
 * minute.
 */
const SOCKET_TOKENS = defineTable<{ id: string; userId: number; signIn?: string; expiresAt: number }>(
  'socket-tokens',
  undefined,
  { saved: false, maxRecords: 50, limitPer: 'userId' },
)

interface Subscriber {
  socket: WebSocket
  userId: number
  topics: Set<string>
}

const buildTopic = ({ productId, id }: Device, path: string) => `/device/${productId}/${id}/${path}`
const getDeviceId = (topic: string) => topic.split('/')[3] ?? ''

/** Whether a subscription includes a topic. `**` at its end stands for any text. */
const matchesTopic = (subscription: string, topic: string) =>
  subscription.endsWith('**') ? topic.startsWith(subscription.slice(0, -2)) : subscription === topic

/**
 * Adds the websocket over which phones receive the state, values and events of devices. Returns functions that send
 * them.
 */
export function createDeviceSocket(backend: Backend) {
  const { api, store } = backend
  const tokens = store.open(SOCKET_TOKENS)
  const devices = store.open(DEVICES)
  const access = createSpaceAccess(store)
  const sessions = createSessions(store)
  const sockets = createSocketRegistry(MAX_PENDING_FRAMES)
  /** The subscribers of each device, by its id, with the topics that each of them has subscribed to. */
  const subscribersByDevice = new Map<string, Map<Subscriber, Set<string>>>()

  function subscribe(subscriber: Subscriber, topic: string) {
    if (topic.length > MAX_TOPIC_LENGTH || subscriber.topics.size >= MAX_TOPICS) return
    const id = getDeviceId(topic)
    subscriber.topics.add(topic)
    const deviceSubscribers = subscribersByDevice.get(id) ?? new Map<Subscriber, Set<string>>()
    subscribersByDevice.set(
      id,
      deviceSubscribers.set(subscriber, (deviceSubscribers.get(subscriber) ?? new Set()).add(topic)),
    )
  }

  function unsubscribe(subscriber: Subscriber, topic: string) {
    const id = getDeviceId(topic)
    subscriber.topics.delete(topic)
    const deviceSubscribers = subscribersByDevice.get(id)
    deviceSubscribers?.get(subscriber)?.delete(topic)
    if (!deviceSubscribers?.get(subscriber)?.size) deviceSubscribers?.delete(subscriber)
    if (!deviceSubscribers?.size) subscribersByDevice.delete(id)
  }

  api.get(DEVICE.GET_WS_TOKEN, (request) => {
    const signIn = sessions.findSignInId(readAccessToken(request))
    const expiresAt = Date.now() + TOKEN_LIFETIME_MS
    return ok(tokens.add({ id: createToken('wt'), userId: request.user.id, signIn, expiresAt }).id)
  })

  api.get<{ Params: { token: string } }>(
    '/messaging/:token',
    { ...publicRoute, websocket: true },
    (socket, { params }) => {
      const token = tokens.get(params.token)
      if (!token || token.expiresAt < Date.now()) return socket.close(POLICY_VIOLATION, 'unknown token')
      const subscriber: Subscriber = { socket, userId: token.userId, topics: new Set() }
      sockets.addSocket(token.userId, socket, (text) => {
        const { type, topic } = parseFrame(text)
        // The socket may have been closed before this message was processed.
        if (type === 'sub' && socket.readyState === socket.OPEN) subscribe(subscriber, topic)
        if (type === 'unsub') unsubscribe(subscriber, topic)
      })
      sessions.closeSocketAfterSignOut(token.signIn, socket)
      socket.on('close', () => subscriber.topics.forEach((topic) => unsubscribe(subscriber, topic)))
    },
  )

  /**
   * Sends a message to everybody who has subscribed to one of the topics and may still see the device. The message
   * contains the first topic.
   */
  function sendToSubscribers(device: Device, payload: unknown, ...topics: string[]) {
    for (const [{ socket, userId }, subscribed] of subscribersByDevice.get(device.id) ?? []) {
      const isSubscribed = [...subscribed].some((subscription) =>
        topics.some((topic) => matchesTopic(subscription, topic)),
      )
      if (isSubscribed && access.findDevice(userId, device.id))
        sendFrame(socket, JSON.stringify({ topic: topics[0], payload }))
    }
  }

  const reports = {
    sendState: (device: Device) => sendToSubscribers(device, {}, buildTopic(device, device.state)),

    sendEvent: (device: Device, eventId: string, data: unknown) =>
      sendToSubscribers(
        device,
        { eventId, data, headers: { deviceName: device.name } },
        buildTopic(device, `message/event/${eventId}`),
      ),

    /** Sends the values that have changed. Subscribers of a device's events receive its values too. */
    sendChangedValues(device: Device, previousValues: DeviceValues, values: DeviceValues) {
      const changed = Object.entries(values).filter(([id, value]) => value !== previousValues[id])
      const topics = [buildTopic(device, 'properties/report'), buildTopic(device, 'message/event/')]
      if (changed.length) sendToSubscribers(device, { properties: Object.fromEntries(changed) }, ...topics)
    },
  }

  let lastUpdate = Date.now()
  /** Sends changes of readings and of the water level, which happen without a change of the saved device. */
  function sendChangedReadings() {
    const now = Date.now()
    for (const id of subscribersByDevice.keys()) {
      const device = devices.get(id)
      if (device) reports.sendChangedValues(device, getDeviceValues(device, lastUpdate), getDeviceValues(device, now))
    }
    lastUpdate = now
  }
  runPeriodically(UPDATE_INTERVAL_MS, backend, sendChangedReadings)

  return reports
}

function parseFrame(text: string): { type?: string; topic: string } {
  try {
    const { type, topic } = JSON.parse(text)
    return { type, topic: String(topic) }
  } catch {
    return { topic: '' }
  }
}
