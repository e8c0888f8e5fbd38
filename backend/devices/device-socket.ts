import type { WebSocket } from '@fastify/websocket'
import { DEVICE } from '../../app/services/endpoints/devices'
import { type Backend, ok, open } from '../core/area'
import { type Values, valuesOf } from './device-simulation'
import { type Device, DEVICES, createSpaceAccess } from '../spaces/space-access'
import { tokenOf } from '../core/door'
import { openSockets, sendFrame } from '../core/sockets'
import { newToken, POLICY_VIOLATION, sessionsOf } from '../users/sessions'
import { every } from '../core/every'
import { defineTable } from '../core/store'

const TOKEN_LIFETIME = 60_000
const TICK = 1000
/** Of one websocket: more than a page with the largest home has. */
const MOST_TOPICS = 1000
const MOST_FRAMES = 3 * MOST_TOPICS
const LONGEST_TOPIC = 200

/** Tokens that open this websocket. They stand in an address, which is easily seen, so they are good for a minute. */
const SOCKET_TOKENS = defineTable<{ id: string; userId: number; signIn?: string; expiresAt: number }>(
  'socket-tokens',
  undefined,
  { saved: false, keep: 50, keepBy: 'userId' },
)

interface Listener {
  socket: WebSocket
  userId: number
  topics: Set<string>
}

const topicOf = ({ productId, id }: Device, rest: string) => `/device/${productId}/${id}/${rest}`
const deviceIdIn = (topic: string) => topic.split('/')[3] ?? ''

/** `**` at the end of a subscription stands for anything. */
const covers = (subscription: string, topic: string) =>
  subscription.endsWith('**') ? topic.startsWith(subscription.slice(0, -2)) : subscription === topic

/** The websocket over which devices report. What it returns tells the listeners of a device what happened to it. */
export function openDeviceSocket(backend: Backend) {
  const { api, store } = backend
  const tokens = store.open(SOCKET_TOKENS)
  const devices = store.open(DEVICES)
  const access = createSpaceAccess(store)
  const sessions = sessionsOf(store)
  const sockets = openSockets(MOST_FRAMES)
  /** Who listens to a device, by its id, and to which of its topics. */
  const listeners = new Map<string, Map<Listener, Set<string>>>()

  function listen(listener: Listener, topic: string) {
    if (topic.length > LONGEST_TOPIC || listener.topics.size >= MOST_TOPICS) return
    const id = deviceIdIn(topic)
    listener.topics.add(topic)
    const here = listeners.get(id) ?? new Map<Listener, Set<string>>()
    listeners.set(id, here.set(listener, (here.get(listener) ?? new Set()).add(topic)))
  }

  function leave(listener: Listener, topic: string) {
    const id = deviceIdIn(topic)
    listener.topics.delete(topic)
    const here = listeners.get(id)
    here?.get(listener)?.delete(topic)
    if (!here?.get(listener)?.size) here?.delete(listener)
    if (!here?.size) listeners.delete(id)
  }

  api.get(DEVICE.GET_WS_TOKEN, (request) => {
    const signIn = sessions.signInOf(tokenOf(request))
    const expiresAt = Date.now() + TOKEN_LIFETIME
    return ok(tokens.add({ id: newToken('wt'), userId: request.user.id, signIn, expiresAt }).id)
  })

  api.get<{ Params: { token: string } }>('/messaging/:token', { ...open, websocket: true }, (socket, { params }) => {
    const token = tokens.get(params.token)
    if (!token || token.expiresAt < Date.now()) return socket.close(POLICY_VIOLATION, 'unknown token')
    const listener: Listener = { socket, userId: token.userId, topics: new Set() }
    sockets.add(token.userId, socket, (text) => {
      const { type, topic } = frameOf(text)
      // It may be heard when the phone has already gone.
      if (type === 'sub' && socket.readyState === socket.OPEN) listen(listener, topic)
      if (type === 'unsub') leave(listener, topic)
    })
    sessions.closeAfter(token.signIn, socket)
    socket.on('close', () => listener.topics.forEach((topic) => leave(listener, topic)))
  })

  /** Sends to those who subscribed one of the topics and may still see the device; the frame carries the first. */
  function send(device: Device, payload: unknown, ...topics: string[]) {
    for (const [{ socket, userId }, subscribed] of listeners.get(device.id) ?? []) {
      const wanted = [...subscribed].some((one) => topics.some((topic) => covers(one, topic)))
      if (wanted && access.findDevice(userId, device.id))
        sendFrame(socket, JSON.stringify({ topic: topics[0], payload }))
    }
  }

  const live = {
    state: (device: Device) => send(device, {}, topicOf(device, device.state)),

    event: (device: Device, eventId: string, data: unknown) =>
      send(
        device,
        { eventId, data, headers: { deviceName: device.name } },
        topicOf(device, `message/event/${eventId}`),
      ),

    /** Reports what is no longer as it was. Whoever follows a device's events gets its values too. */
    changes(device: Device, before: Values, after: Values) {
      const changed = Object.entries(after).filter(([id, value]) => value !== before[id])
      const topics = [topicOf(device, 'properties/report'), topicOf(device, 'message/event/')]
      if (changed.length) send(device, { properties: Object.fromEntries(changed) }, ...topics)
    },
  }

  // Readings drift and water rises without anybody touching the record.
  let last = Date.now()
  every(TICK, backend, () => {
    const now = Date.now()
    for (const id of listeners.keys()) {
      const device = devices.get(id)
      if (device) live.changes(device, valuesOf(device, last), valuesOf(device, now))
    }
    last = now
  })

  return live
}

function frameOf(text: string): { type?: string; topic: string } {
  try {
    const { type, topic } = JSON.parse(text)
    return { type, topic: String(topic) }
  } catch {
    return { topic: '' }
  }
}
