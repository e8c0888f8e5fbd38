import { onAppHide, onAppShow } from '../shell/app-life'
import { log } from '../shell/log'
import { pageStack } from '../shell/page-stack'
import { storage } from '../shell/storage'
import { systemInfo } from '../shell/system'
import { USER_TRACK } from './endpoints/general'
import { setErrorReporter } from './read-reply'
import { request } from './request'

type EventData = Record<string, unknown>
type TrackRecord = ReturnType<typeof buildTrackRecord>

const QUEUE_LIMIT = 10
const QUEUE_WAIT = 5000

/** False until the user has given consent. Events before that are dropped, not queued. */
let isActive = false
let runningFlush: Promise<void> | null = null
const queue: TrackRecord[] = []
let timer: ReturnType<typeof setTimeout> | undefined

/** Creates the record of an event, with the current page but without its query. */
function buildTrackRecord(eventName: string, eventData: EventData) {
  const [page, below] = pageStack.slice(-2).reverse()
  const { model, language, windowWidth, windowHeight, platform, system } = systemInfo()
  return {
    hostName: model.replace(/\s+/g, '') || 'unknown',
    language: language || 'zh-CN',
    referrer: below ? `/${below.route}` : '',
    screen: `${windowWidth}x${windowHeight}`,
    title: page ? page.query.title || page.route : '',
    url: page ? `/${page.route}` : '',
    eventName,
    eventData,
    userAgent: `${platform} ${system}`,
  }
}

function canTrackEvent(eventName: string): boolean {
  if (!eventName) log('warn', 'services/tracker', '事件名不能为空')
  return !!eventName && isActive
}

/** Sends one event. If that fails, it is dropped and the user sees no error. */
export async function sendTrackEvent(record: TrackRecord): Promise<void> {
  if (!isActive) return
  try {
    await request({ url: USER_TRACK.SEND, method: 'POST', data: record, isBackground: true })
  } catch (error) {
    log('warn', 'services/tracker', record.eventName, error)
  }
}

/** Sends an event immediately. Never rejects. */
export async function trackEvent(name: string, data: EventData = {}): Promise<void> {
  if (canTrackEvent(name)) await sendTrackEvent(buildTrackRecord(name, data))
}

/** Adds an event to the queue. The queue is sent when it has ten events, or five seconds after the last one. */
export function trackEventAsync(name: string, data: EventData = {}): void {
  if (!canTrackEvent(name)) return
  queue.push(buildTrackRecord(name, data))
  clearTimeout(timer)
  timer = setTimeout(flushTrackQueue, QUEUE_WAIT)
  if (queue.length >= QUEUE_LIMIT) void flushTrackQueue()
}

async function sendQueuedEvents() {
  while (queue.length) await sendTrackEvent(queue.shift()!)
}

/**
 * Sends the queued events one after the other. On a slow network, ten requests at once would delay those that the user
 * is waiting for.
 */
export const flushTrackQueue = (): Promise<void> =>
  (runningFlush ??= sendQueuedEvents().finally(() => (runningFlush = null)))

/** Sends the queued events at the same time, because the phone may stop the app soon after it was hidden. */
function sendAllEventsAtOnce(): void {
  queue.splice(0).forEach(sendTrackEvent)
  trackEventAsync('app_hide', { timestamp: Date.now() })
}

/** Stores the user's consent to usage events, and starts to send them. */
export function activateTracker(): void {
  storage.trySet('user_privacy_consented', true)
  if (isActive) return
  isActive = true
  onAppShow(() => trackEventAsync('app_show', { timestamp: Date.now() }))
  onAppHide(sendAllEventsAtOnce)
}

setErrorReporter(trackEventAsync)
